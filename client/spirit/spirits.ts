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
    const { code, data } = await this.keepFrom(ask('GET /api/spirit/pair', { peerAccount }))
    if (code === 0 && !data) runInAction(() => this.pairs.delete(peerAccount))
  }

  /** What asks for a pair, or changes one, answers how it is now. */
  async keepFrom(asked: Promise<BackendResult<SpiritPair | undefined>>): Promise<BackendResult<SpiritPair | undefined>> {
    const asker = session.accountId
    const answer = await asked
    if (answer.data && session.accountId === asker) this.keep(answer.data)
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
