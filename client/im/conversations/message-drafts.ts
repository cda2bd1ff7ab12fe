import { makeAutoObservable, observableShallow } from 'mobx'
import type { ConversationId } from '#common/im/records.ts'
import { stored } from '#platform/storage.ts'

interface Draft {
  title: string
  text: string
  /** The mentioned accounts, and the message that the draft replies to. Only the input bar reads them. */
  mentions?: unknown
  replied?: unknown
}

const textKey = (conversationId: ConversationId) => `chat_draft_${conversationId}`
const titleKey = (conversationId: ConversationId) => `chat_draft_title_${conversationId}`
const mentionsKey = (conversationId: ConversationId) => `chat_draft_mentions_${conversationId}`
const repliedKey = (conversationId: ConversationId) => `chat_draft_replied_${conversationId}`

/** Drafts of messages. The input bar stores them, and the conversation list shows them. */
class MessageDrafts {
  private readonly changed = new Map<ConversationId, Draft>()

  constructor() {
    makeAutoObservable<this, 'changed'>(this, { changed: observableShallow })
    stored.onChangedElsewhere(/^chat_draft_(?:title_|mentions_|replied_)?(.+)/, id => this.reload(id as ConversationId))
  }

  /** Observable. */
  of(conversationId: ConversationId): Draft {
    return this.changed.get(conversationId) ?? readStored(conversationId)
  }

  keep(conversationId: ConversationId, draft: Draft): void {
    const { title, text, mentions, replied } = draft
    this.changed.set(conversationId, draft)
    storeText(titleKey(conversationId), title)
    storeText(textKey(conversationId), text)
    storeText(mentionsKey(conversationId), mentions && Object.keys(mentions).length > 0 ? JSON.stringify(mentions) : '')
    storeText(repliedKey(conversationId), replied ? JSON.stringify(replied) : '')
  }

  private reload(conversationId: ConversationId): void {
    this.changed.set(conversationId, readStored(conversationId))
  }
}
export const messageDrafts = new MessageDrafts()

const readStored = (conversationId: ConversationId): Draft => ({
  title: stored.text(titleKey(conversationId)) ?? '',
  text: stored.text(textKey(conversationId)) ?? '',
  mentions: stored.json(mentionsKey(conversationId)),
  replied: stored.json(repliedKey(conversationId)),
})

function storeText(key: string, text: string): void {
  if (text) stored.setText(key, text)
  else stored.remove(key)
}
