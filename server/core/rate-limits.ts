import { isIPv6 } from 'node:net'
import { day, minute } from '#common/durations.ts'
import { ImCode } from '#common/im/codes.ts'
import { refusals } from '#common/refusals.ts'
import type { Text } from '#common/text.ts'
import type { Clock } from './clock.ts'
import type { Jobs } from './jobs.ts'
import type { Others } from './others.ts'
import { Refusal, refuse } from './refusal.ts'

declare module './others.ts' {
  interface News {
    /** No amount: the count starts again. */
    counted: { key: string; amount?: number; ends: number }
  }
}

const tooOften: Text = ['操作太频繁，请稍后再试', 'Too many tries. Please wait a while.']
/** What counts for so long is counted by all servers together: nobody can guess on at the next one. */
const countedTogether = 10 * minute

/** Apps know whom they ask for: only who guesses numbers asks so often for accounts and teams that do not exist. */
const mostMisses = 500
const missesWithin = 10 * minute
const missesOf = (accountId: string) => `misses of ${accountId}`
const notThere: readonly Text[] = [refusals.noAccount, refusals.noTeam, refusals.teamDismissed]

/** Far more than anybody has to say or to show. */
export const mostStoredADay = 10 * 1024 ** 3
const megabyte = 1024 ** 2

interface Window {
  count: number
  ends: number
  /** What the other servers have not heard of yet. */
  untold: number
}

interface Terms {
  amount?: number
  refusal?: Text
  /** The other servers hear of each: what they are told costs as much as a write. */
  step?: number
}

/** Counts in windows of fixed length; forgotten at a restart, which is soon enough for limits of minutes. */
export class RateLimits {
  private readonly windows = new Map<string, Window>()

  constructor(
    private readonly clock: Clock,
    jobs: Jobs,
    private readonly others: Others,
  ) {
    others.on('counted', ({ key, amount, ends }) => {
      if (amount) this.count(key, amount, ends)
      else this.windows.delete(key)
    })
    jobs.every(minute, 'forget old counts', async () => this.forgetEnded())
  }

  /** Refuses when the key has used up its share of the window. */
  take(key: string, most: number, windowMs: number, { amount = 1, refusal = tooOften, step = 1 }: Terms = {}): void {
    if (this.add(key, amount, windowMs, step) > most) refuse(refusal, ImCode.tooOften)
  }

  /** The same, for who has another way. */
  mayTake(key: string, most: number, windowMs: number): boolean {
    return this.add(key, 1, windowMs) <= most
  }

  /** An account that asks for more than any app needs: its requests run in circles. One that guesses learns nothing more for a while. */
  takeRequest(accountId: string): void {
    this.take(`requests of ${accountId}`, 3000, minute)
    if (this.countOf(missesOf(accountId)) > mostMisses) refuse(tooOften, ImCode.tooOften)
  }

  /** For what is written down for everybody who hears of it. */
  takeChange(accountId: string): void {
    this.take(`changes of ${accountId}`, 200, 10 * minute, { step: 10 })
  }

  /** For what makes the phones of people ring who may not know the account. Five large groups an hour are enough for anybody. */
  takeApproach(accountId: string, people = 1): void {
    this.take(`approaches of ${accountId}`, 100, 60 * minute)
    this.take(`people approached by ${accountId}`, 1000, 60 * minute, { amount: people })
  }

  /** For questions about several accounts or teams at once. */
  takeMisses(accountId: string, asked: readonly string[], found: number): void {
    const amount = new Set(asked).size - found
    if (amount > 0) this.take(missesOf(accountId), mostMisses, missesWithin, { amount })
  }

  /** Whatever was asked: to read that somebody does not exist is a miss. */
  countRefusal(accountId: string, error: unknown): void {
    if (error instanceof Refusal && notThere.includes(error.text)) this.add(missesOf(accountId), 1, missesWithin)
  }

  /** For whatever is kept: without an end, one account could fill the disk, and then nobody could write to anybody. */
  takeStored(accountId: string, bytes: number): void {
    if (this.countStored(accountId, bytes) > mostStoredADay)
      refuse(['今天发送的内容太多，请明天再试', 'Too much for one day. Please try again tomorrow.'], ImCode.tooOften)
  }

  /** When it is there already; a negative number when it is gone again. */
  countStored(accountId: string, bytes: number): number {
    return this.add(`bytes stored by ${accountId}`, bytes, day, megabyte)
  }

  /** Starts the count again, as after the right password. */
  forget(key: string): void {
    this.windows.delete(key)
    this.others.tell('counted', { key, ends: 0 })
  }

  private add(key: string, amount: number, windowMs: number, step = 1): number {
    const window = this.count(key, amount, this.clock.now() + windowMs)
    if (windowMs >= countedTogether) {
      window.untold += amount
      if (window.untold >= step) {
        this.others.tell('counted', { key, amount: window.untold, ends: window.ends })
        window.untold = 0
      }
    }
    return window.count
  }

  private countOf(key: string): number {
    const window = this.windows.get(key)
    return window && window.ends > this.clock.now() ? window.count : 0
  }

  /** `ends` is for a new window. */
  private count(key: string, amount: number, ends: number): Window {
    let window = this.windows.get(key)
    if (!window || window.ends <= this.clock.now()) {
      window = { count: 0, ends, untold: 0 }
      this.windows.set(key, window)
    }
    window.count += amount
    return window
  }

  private forgetEnded(): void {
    const now = this.clock.now()
    for (const [key, window] of this.windows) if (window.ends <= now) this.windows.delete(key)
  }
}

/** One caller, as far as an address tells: a household has up to 256 networks of the newer kind, which begin with the same 56 bits. */
export function networkOf(address: string): string {
  if (!isIPv6(address)) return address
  const older = /^::ffff:(\d+\.\d+\.\d+\.\d+)$/i.exec(address)?.[1]
  if (older) return older
  const [start = [], end] = address.split('::').map(part => part.split(':').filter(group => group !== ''))
  const zeros = end ? Array(8 - start.length - end.length).fill('0') : []
  return [...start, ...zeros, ...(end ?? [])]
    .slice(0, 4)
    .map((group, place) => (Number.parseInt(group, 16) & (place === 3 ? 0xff00 : 0xffff)).toString(16))
    .join(':')
}
