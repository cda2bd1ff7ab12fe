import { makeAutoObservable } from 'mobx'
import type { ConversationId } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { stored } from '#platform/storage.ts'

const keyOf = (conversationId: ConversationId) => `chat_draft_${conversationId}`
const mentionsKeyOf = (conversationId: ConversationId) => `chat_draft_mentions_${conversationId}`

/** What was written and not sent. The input bar keeps it here; the conversation list shows it. */
class UnsentTexts {
  private readonly changed = new Map<ConversationId, string>()

  constructor() {
    makeAutoObservable(this)
  }

  /** "" when there is none. Observable. */
  of(conversationId: ConversationId): string {
    return this.changed.get(conversationId) ?? stored.text(keyOf(conversationId)) ?? ''
  }

  /** Who is named in it, for the input bar to read. */
  mentionsOf(conversationId: ConversationId): unknown {
    return stored.json(mentionsKeyOf(conversationId))
  }

  /** Behind what waits there already. */
  add(conversationId: ConversationId, text: string): void {
    this.keep(conversationId, [this.of(conversationId), text].filter(Boolean).join('\n'), readRecord(this.mentionsOf(conversationId)))
  }

  keep(conversationId: ConversationId, text: string, mentions: object = {}): void {
    this.changed.set(conversationId, text)
    if (text) stored.setText(keyOf(conversationId), text)
    else stored.remove(keyOf(conversationId))
    if (Object.keys(mentions).length > 0) stored.setJson(mentionsKeyOf(conversationId), mentions)
    else stored.remove(mentionsKeyOf(conversationId))
  }
}
export const unsentTexts = new UnsentTexts()
