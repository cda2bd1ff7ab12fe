import { makeAutoObservable, observableRef, reaction } from 'mobx'
import { charactersToTags } from '#common/emoji.ts'
import type { MessageSearch } from '#common/im/operations.ts'
import type { ConversationId } from '#common/im/records.ts'
import type { Im } from '#im/sdk/types.ts'
import type { DayRange } from './calendar.ts'
import { FoundMessages } from './found-messages.ts'

/** Milliseconds without typing before the search starts. */
const searchDelay = 250

/** A search in a chat: for a text, a member, some days, or all of these together. */
export class HistorySearch {
  text = ''
  senderId: string | undefined
  days: DayRange | undefined
  /** The results. `undefined` while there is nothing to search for. */
  found: FoundMessages | undefined
  readonly #im
  readonly #conversationId: ConversationId
  readonly #stop: () => void

  constructor(im: Pick<Im, 'searchMessages' | 'follow' | 'status'>, conversationId: ConversationId) {
    this.#im = im
    this.#conversationId = conversationId
    makeAutoObservable(this, { days: observableRef, found: observableRef })
    this.#stop = reaction(
      () => [this.keyword, this.senderId, this.days],
      () => this.search(),
      { delay: searchDelay },
    )
  }

  get keyword(): string {
    return this.text.trim()
  }

  get isEmpty(): boolean {
    return !this.keyword && !this.senderId && !this.days
  }

  change(change: Partial<Pick<HistorySearch, 'text' | 'senderId' | 'days'>>): void {
    Object.assign(this, change)
  }

  dispose(): void {
    this.#stop()
    this.found?.dispose()
  }

  private search(): void {
    if (this.found && !this.isEmpty) return void this.found.list.refresh()
    this.found?.dispose()
    this.found = this.isEmpty ? undefined : new FoundMessages(this.#im, () => this.query())
  }

  /** Replaces emoji by their tags, such as [大笑], because messages are stored with these. */
  private query(): MessageSearch {
    const { senderId, days } = this
    return { conversationId: this.#conversationId, text: charactersToTags(this.keyword) || undefined, senderId, ...days }
  }
}
