import { setImmediate } from 'node:timers/promises'
import type { MessageSearch } from '#common/im/operations.ts'
import type { Database, Reader } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { findNewestSeq } from './event-log.ts'
import type { MessageRow } from './message-rows.ts'

/** Which messages of one part of a chat have a sign: a character, a type or a sender. */
interface SearchSignRow {
  chat: string
  /** Names the part: the time of its last message. */
  part: number
  sign: string
  /** JSON: by the character that follows, the packed numbers of the messages within the part. */
  places: string
}
/** These parts are in the index. */
interface SearchPartRow {
  chat: string
  part: number
  /** JSON: the packed times of its messages, by which they are found. */
  times: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    searchSigns: SearchSignRow
    searchParts: SearchPartRow
  }
}

export const searchTables: Migrations = {
  'search index of long chats': async db => {
    const key = ['chat', 'part', 'sign']
    await createTable(db, 'searchSigns', { chat: 'text', part: 'number', sign: 'text', places: 'text' }, { key, clustered: true })
    await createTable(db, 'searchParts', { chat: 'text', part: 'number', times: 'text' }, { key: ['chat', 'part'], clustered: true })
  },
}

const partSize = 10_000
const readAtOnce = 500
const writtenAtOnce = 250
/** One of so many messages is looked at: a long chat has some among them. */
const sampled = 1000
const samplesAtOnce = 500
/** Milliseconds: other jobs have their turn too. */
const longestRun = 1000
const partsAtOnce = 10

/** Only Latin letters have a case here, as in both databases. */
export const foldCase = (text: string): string => text.replace(/[A-Z]+/g, letters => letters.toLowerCase())

const typeSign = (type: number) => `type ${type}`
const senderSign = (senderId: string) => `from ${senderId}`

/** Every sign with the character that follows it. */
function signsOf({ text, type, senderId }: Pick<MessageRow, 'text' | 'type' | 'senderId'>): [sign: string, follower: string][] {
  const characters = [...foldCase(text)]
  const inText = characters.map((character, index): [string, string] => [character, characters[index + 1] ?? ''])
  return [[typeSign(type), ''], [senderSign(senderId), ''], ...inText]
}

/** A message has to have one of the signs, before a certain character if one is named. */
interface Condition {
  signs: string[]
  follower?: string
}

function conditionsOf({ text = '', types, senderId }: MessageSearch): Condition[] {
  const characters = [...foldCase(text)]
  const pairs = characters.slice(1).map((follower, index) => ({ signs: [characters[index] ?? ''], follower }))
  return [
    ...(characters.length === 1 ? [{ signs: characters }] : pairs),
    ...(types ? [{ signs: types.map(typeSign) }] : []),
    ...(senderId ? [{ signs: [senderSign(senderId)] }] : []),
  ]
}

/**
 * Chats in which very much was said take too long to be read through. Their older messages are indexed, part by part and
 * long after they were sent: that costs the sender nothing, and most chats never get so long.
 */
export class SearchIndex {
  private sampledUpTo = 0
  private readonly due = new Set<string>()

  constructor(private readonly db: Database) {}

  /** Works for a moment; true when there is more to do. */
  async extend(): Promise<boolean> {
    const ends = performance.now() + longestRun
    await this.findLongChats()
    for (const chat of this.due) {
      while (await this.addPart(chat)) if (performance.now() > ends) return true
      this.due.delete(chat)
    }
    return false
  }

  private async findLongChats(): Promise<void> {
    const newest = await findNewestSeq(this.db.read)
    while (this.sampledUpTo + sampled <= newest) {
      const count = Math.min(samplesAtOnce, Math.floor((newest - this.sampledUpTo) / sampled))
      const ids = Array.from({ length: count }, (_, index) => this.sampledUpTo + (index + 1) * sampled)
      const rows = await this.db.read.selectFrom('messages').select('chat').distinct().where('id', 'in', ids).execute()
      for (const { chat } of rows) this.due.add(chat)
      this.sampledUpTo += count * sampled
      await setImmediate()
    }
  }

  /** False when not enough was said since the last one. */
  private async addPart(chat: string): Promise<boolean> {
    const { read } = this.db
    const after = (time: number) => read.selectFrom('messages').where('chat', '=', chat).where('createTime', '>', time).orderBy('createTime')
    let part = (await partsOf(read, chat)).at(-1) ?? 0
    // As many again stay out of it: they may still change, and are soon read through.
    const beyond = after(part)
      .select('id')
      .offset(2 * partSize)
    if (!(await beyond.limit(1).executeTakeFirst())) return false

    const times: number[] = []
    const signs = new Map<string, Map<string, number[]>>()
    while (times.length < partSize) {
      const rows = await after(part).select(['createTime', 'type', 'senderId', 'text']).limit(readAtOnce).execute()
      for (const row of rows) {
        note(signs, row, times.length)
        times.push(row.createTime)
      }
      part = times.at(-1) ?? part
      await setImmediate()
    }
    for (const found = [...signs]; found.length > 0; ) {
      const rows = found.splice(-writtenAtOnce).map(([sign, followers]) => ({ chat, part, sign, places: packPlaces(followers) }))
      // Some may be there from a try that was broken off, or by another server.
      await this.db.write(tx =>
        tx
          .insertInto('searchSigns')
          .values(rows)
          .onConflict(conflict => conflict.doNothing())
          .execute(),
      )
    }
    await this.db.write(tx =>
      tx
        .insertInto('searchParts')
        .values({ chat, part, times: JSON.stringify(pack(times)) })
        .onConflict(conflict => conflict.doNothing())
        .execute(),
    )
    return true
  }
}

function note(signs: Map<string, Map<string, number[]>>, row: Pick<MessageRow, 'text' | 'type' | 'senderId'>, number: number): void {
  for (const [sign, follower] of signsOf(row)) {
    const followers = signs.get(sign) ?? new Map<string, number[]>()
    if (followers.size === 0) signs.set(sign, followers)
    const numbers = followers.get(follower)
    if (!numbers) followers.set(follower, [number])
    else if (numbers.at(-1) !== number) numbers.push(number)
  }
}

/** Of growing numbers, each but the first as its distance from the one before. */
const pack = (numbers: readonly number[]) => numbers.map((number, index) => number - (numbers[index - 1] ?? 0))

function unpack(distances: readonly number[]): number[] {
  let number = 0
  return distances.map(distance => (number += distance))
}

function packPlaces(followers: ReadonlyMap<string, readonly number[]>): string {
  return JSON.stringify(Object.fromEntries([...followers].map(([follower, numbers]) => [follower, pack(numbers)])))
}

/** Oldest first. */
async function partsOf(db: Reader, chat: string): Promise<number[]> {
  const rows = await db.selectFrom('searchParts').select('part').where('chat', '=', chat).orderBy('part').execute()
  return rows.map(({ part }) => part)
}

/**
 * The index knows all messages up to a time, and which of them may be meant: some are not, since it tells which characters
 * follow each other in a message, but not where.
 */
export async function askIndex(
  db: Reader,
  search: MessageSearch & { chat: string; from: number; to: number },
): Promise<{ upTo: number; found: AsyncGenerator<number[]> }> {
  const conditions = conditionsOf(search)
  const parts = conditions.length > 0 ? await partsOf(db, search.chat) : []
  const within = parts.filter((part, index) => part >= search.from && (parts[index - 1] ?? 0) < search.to)
  return { upTo: parts.at(-1) ?? 0, found: findIn(db, search.chat, within.reverse(), conditions) }
}

async function* findIn(db: Reader, chat: string, parts: readonly number[], conditions: readonly Condition[]): AsyncGenerator<number[]> {
  const signs = [...new Set(conditions.flatMap(condition => condition.signs))]
  for (let first = 0; first < parts.length; first += partsAtOnce) {
    const some = parts.slice(first, first + partsAtOnce)
    const rows = await db
      .selectFrom('searchSigns')
      .select(['part', 'sign', 'places'])
      .where('chat', '=', chat)
      .where('part', 'in', some)
      .where('sign', 'in', signs)
      .execute()
    const places = new Map(rows.map(row => [`${row.part} ${row.sign}`, row.places]))
    const met = new Map(some.map(part => [part, meetAll(conditions, sign => places.get(`${part} ${sign}`) ?? '')]))
    const withSome = some.filter(part => met.get(part)?.length)
    if (withSome.length === 0) continue
    const known = await db
      .selectFrom('searchParts')
      .select(['part', 'times'])
      .where('chat', '=', chat)
      .where('part', 'in', withSome)
      .orderBy('part', 'desc')
      .execute()
    yield known.flatMap(({ part, times }) => {
      const timeOf = unpack(JSON.parse(times))
      return (met.get(part) ?? []).map(number => timeOf[number] ?? 0)
    })
  }
}

/** Newest first. */
function meetAll(conditions: readonly Condition[], placesOf: (sign: string) => string): number[] {
  const lengthOf = ({ signs }: Condition) => signs.reduce((sum, sign) => sum + placesOf(sign).length, 0)
  let met: number[] | undefined
  // The rarest first: what nobody wrote is known at once.
  for (const { signs, follower } of conditions.toSorted((a, b) => lengthOf(a) - lengthOf(b))) {
    const numbers = new Set(signs.flatMap(sign => unpackPlaces(placesOf(sign), follower)))
    met = met?.filter(number => numbers.has(number)) ?? [...numbers]
    if (met.length === 0) return []
  }
  return (met ?? []).sort((a, b) => b - a)
}

function unpackPlaces(places: string, wanted?: string): number[] {
  const followers: Record<string, number[]> = JSON.parse(places || '{}')
  return wanted === undefined ? Object.values(followers).flatMap(unpack) : unpack(followers[wanted] ?? [])
}
