import { makeAutoObservable, observableRef } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { TeamReceipt } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import type { Loaded } from '#ui/page-states.tsx'

/** Who in a team has read one message of mine, kept current while somebody looks. */
export class Readers {
  state: Loaded<TeamReceipt> = { at: 'loading' }
  readonly dispose: () => void

  constructor(
    private readonly message: Message,
    private readonly im: Pick<Im, 'call' | 'on'>,
  ) {
    makeAutoObservable<Readers, 'message' | 'im'>(this, { state: observableRef, message: false, im: false, dispose: false })
    this.dispose = im.on('onTeamReceipts', ({ receipts }) => {
      if (receipts.some(({ messageClientId }) => messageClientId === message.messageClientId)) void this.load()
    })
    void this.load()
  }

  get read(): readonly string[] {
    return this.state.at === 'ready' ? (this.state.value.readAccounts ?? []) : []
  }

  get unread(): readonly string[] {
    return this.state.at === 'ready' ? (this.state.value.unreadAccounts ?? []) : []
  }

  async load(): Promise<void> {
    const answer = await this.im.call('getTeamReceiptDetail', { message: refOf(this.message) })
    if (succeeded(answer.code) && answer.data) this.show({ at: 'ready', value: answer.data })
    else if (this.state.at !== 'ready') this.show({ at: 'failed', message: failureText(answer) })
  }

  private show(state: Loaded<TeamReceipt>): void {
    this.state = state
  }
}
