import { makeAutoObservable } from 'mobx'
import type { KickReason } from '#common/accounts.ts'

export type SessionEnd = 'signedOut' | KickReason

/**
 * The signed-in account. Services register here to start after each sign-in, and to delete their data when the session ends.
 * `client/app/session` signs in and out.
 */
export class Session {
  /** "" while nobody is signed in. */
  accountId = ''
  readonly #starts = new Set<(accountId: string) => void>()
  readonly #resets = new Set<() => void>()
  /** Ends the session, and opens the sign-in page. Set by `client/app`. */
  end: (how: SessionEnd) => Promise<void> = async () => {}
  /** Closes all pages, and shows the first tab. Set by `client/app`. */
  showFirstTab: () => void = () => {}
  /** Closes the pages above the tabs, and shows the tab with this key. Set by the page with the tabs. */
  showTab: (key: string) => void = () => {}

  constructor() {
    makeAutoObservable(this, { end: false, showFirstTab: false, showTab: false })
  }

  /** Calls `start` after each sign-in, in the order of registration. If an account is signed in already, calls it at once. */
  onStart(start: (accountId: string) => void): void {
    this.#starts.add(start)
    if (this.accountId) start(this.accountId)
  }

  /** Calls `reset` when the session ends. It has to delete everything that belongs to the account. */
  onReset(reset: () => void): void {
    this.#resets.add(reset)
  }

  setAccount(accountId: string): void {
    this.accountId = accountId
    for (const start of this.#starts) start(accountId)
  }

  clearAccount(): void {
    this.accountId = ''
    for (const reset of this.#resets) reset()
  }
}
export const session = new Session()
