import { makeAutoObservable, runInAction } from 'mobx'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'

/** The account's balance in Pevo, the app's own currency. Loaded when a page first reads it. */
class Balance {
  /** Undefined until it is loaded. */
  private loaded: number | undefined
  #asked = false

  constructor() {
    makeAutoObservable(this)
    im.on('onBalanceChanged', ({ asset, balance }) => {
      if (asset === 'COIN') this.show(balance)
    })
    // An offline device misses changes of the balance, so it is loaded again after each reconnect.
    im.on('onDataSync', () => this.#asked && void this.refresh())
    session.onReset(() => {
      this.loaded = undefined
      this.#asked = false
    })
  }

  get coins(): number | undefined {
    if (!this.#asked) void Promise.resolve().then(() => this.refresh())
    return this.loaded
  }

  async refresh(): Promise<void> {
    this.#asked = true
    const asker = session.accountId
    const { data } = await ask('GET /api/coin/balance')
    if (data && session.accountId === asker) runInAction(() => this.show(data.balance))
  }

  private show(coins: number): void {
    this.loaded = coins
  }
}
export const balance = new Balance()
