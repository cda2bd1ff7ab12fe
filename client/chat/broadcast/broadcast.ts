import { makeAutoObservable, runInAction } from 'mobx'
import { sendTo } from '#client/chat/messages/sending.ts'
import { Picks } from '#client/contacts/selector/picks.ts'
import { succeeded } from '#common/im/codes.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { P2P } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import type { Im } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { t } from './broadcast-texts.ts'

const most = 200

/** Sends the same text to many friends. */
export class Broadcast {
  readonly receivers = new Picks([], { most, full: () => t.full })
  readonly #text
  readonly #service

  constructor(text: string, service: Im = im) {
    this.#text = text
    this.#service = service
    makeAutoObservable(this)
  }

  hasAll(friends: readonly string[]): boolean {
    return friends.length > 0 && this.receivers.ids.length === Math.min(friends.length, most)
  }

  toggleAll(friends: readonly string[]): void {
    this.receivers.replace(this.hasAll(friends) ? [] : friends)
  }

  /** True if all messages were sent. Friends whose message has failed stay selected, so that a retry reaches nobody twice. */
  async send(): Promise<boolean> {
    const { ids } = this.receivers
    const reached = new Set<string>()
    for (const id of ids) if (await this.sendTo(id)) reached.add(id)
    runInAction(() => {
      this.receivers.replace(this.receivers.ids.filter(id => !reached.has(id)))
    })
    const missed = ids.length - reached.size
    showAppToast(missed > 0 ? t.partlySent(reached.size, missed) : t.sent(reached.size))
    return missed === 0
  }

  private async sendTo(accountId: string): Promise<boolean> {
    const service = this.#service
    const message = service.createTextMessage(this.#text)
    const { code } = await sendTo(conversationIdOf(service.account, P2P, accountId), message, { broadcast: true }, service).result
    return succeeded(code)
  }
}
