import { makeAutoObservable, observable, runInAction } from 'mobx'
import type { SpiritPair } from '#common/spirit/records.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask, type BackendResult } from '#net/backend.ts'

/** What the account has with each of its friends. Nobody asks before a chat is opened. */
class Spirits {
  private readonly pairs = observable.map<string, SpiritPair>({}, { deep: false })
  #hasAsked = false

  constructor() {
    makeAutoObservable(this)
    im.on('onSpiritPairChanged', ({ pair }) => this.keep(pair))
    // What happened meanwhile is told to nobody who is away.
    im.on('onDataSync', () => this.#hasAsked && void this.loadAll())
    session.onReset(() => {
      this.#hasAsked = false
      this.pairs.clear()
    })
  }

  of(peerAccount: string): SpiritPair | undefined {
    return this.pairs.get(peerAccount)
  }

  async load(peerAccount: string): Promise<void> {
    // The chats that are opened next show it at once.
    if (!this.#hasAsked) void this.loadAll()
    const asker = session.accountId
    const { code, data } = await ask('GET /api/spirit/pair', { peerAccount })
    if (code !== 0 || session.accountId !== asker) return
    if (data) this.keep(data)
    else runInAction(() => this.pairs.delete(peerAccount))
  }

  /** For what changes it. */
  async keepFrom(result: Promise<BackendResult<SpiritPair>>): Promise<BackendResult<SpiritPair>> {
    const answer = await result
    if (answer.data) this.keep(answer.data)
    return answer
  }

  private async loadAll(): Promise<void> {
    this.#hasAsked = true
    const asker = session.accountId
    const { data } = await ask('GET /api/spirit/sync')
    if (session.accountId === asker) for (const pair of data ?? []) this.keep(pair)
  }

  private keep(pair: SpiritPair): void {
    this.pairs.set(pair.peerAccount, pair)
  }
}
export const spirits = new Spirits()
