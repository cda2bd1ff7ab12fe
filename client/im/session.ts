import { makeAutoObservable } from 'mobx'
import type { KickReason } from '#common/accounts.ts'

export type SessionEnd = 'signedOut' | KickReason

/**
 * Who is signed in, and who wants to know when that changes. The shell signs in and out;
 * services register here to start for an account and to forget it.
 */
export class Session {
  /** "" while nobody is signed in. */
  accountId = ''
  readonly #starts = new Set<(accountId: string) => void>()
  readonly #resets = new Set<() => void>()
  /** Set by the shell: ends the session in the way that fits, and shows the sign-in page. */
  end: (how: SessionEnd) => Promise<void> = async () => {}
  /** Set by the shell: closes all pages and shows the first tab. */
  showFirstTab: () => void = () => {}
  /** Set by the page with the tabs: closes what lies over it, and shows this one. */
  showTab: (key: string) => void = () => {}

  constructor() {
    makeAutoObservable(this, { end: false, showFirstTab: false, showTab: false })
  }

  /** Runs after each sign-in, in the order of registration; at once for who comes late. */
  onStart(start: (accountId: string) => void): void {
    this.#starts.add(start)
    if (this.accountId) start(this.accountId)
  }

  /** Runs when the account's session ends: forget everything that belongs to it. */
  onReset(reset: () => void): void {
    this.#resets.add(reset)
  }

  began(accountId: string): void {
    this.accountId = accountId
    for (const start of this.#starts) start(accountId)
  }

  ended(): void {
    this.accountId = ''
    for (const reset of this.#resets) reset()
  }
}
export const session = new Session()
