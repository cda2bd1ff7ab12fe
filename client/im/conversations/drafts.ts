import { makeAutoObservable } from 'mobx'
import type { ConversationId } from '#common/im/records.ts'
import { stored } from '#platform/storage.ts'

const keyOf = (conversationId: ConversationId) => `chat_draft_${conversationId}`

/** What was written and not sent. The input bar keeps it here; the conversation list shows it. */
class Drafts {
  private readonly changed = new Map<ConversationId, string>()

  constructor() {
    makeAutoObservable(this, { of: false })
  }

  /** "" when there is none. Observable. */
  of(conversationId: ConversationId): string {
    return this.changed.get(conversationId) ?? stored.text(keyOf(conversationId)) ?? ''
  }

  keep(conversationId: ConversationId, text: string): void {
    this.changed.set(conversationId, text)
    if (text) stored.setText(keyOf(conversationId), text)
    else stored.remove(keyOf(conversationId))
  }
}
export const drafts = new Drafts()
