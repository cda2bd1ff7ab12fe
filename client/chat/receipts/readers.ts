import { makeAutoObservable } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { TeamReceipt } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { Loaded } from '#ui/loaded.tsx'

/** Loads who in a team has read one of the user's messages, and follows changes. */
export class Readers {
  readonly receipt: Loaded<TeamReceipt>
  readonly #stopListening: () => void

  constructor(message: Message, im: Pick<Im, 'call' | 'on'>) {
    this.receipt = new Loaded(async () => {
      const answer = await im.call('getTeamReceiptDetail', { message: refOf(message) })
      if (!succeeded(answer.code) || !answer.data) throw new Error(failureText(answer))
      return answer.data
    })
    this.#stopListening = im.on('onTeamReceipts', ({ receipts }) => {
      if (receipts.some(({ messageClientId }) => messageClientId === message.messageClientId)) void this.receipt.refresh()
    })
    makeAutoObservable(this)
  }

  get read(): readonly string[] {
    return this.receipt.value?.readAccounts ?? []
  }

  get unread(): readonly string[] {
    return this.receipt.value?.unreadAccounts ?? []
  }

  dispose(): void {
    this.receipt.dispose()
    this.#stopListening()
  }
}
