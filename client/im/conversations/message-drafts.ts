import { makeAutoObservable, observableShallow } from 'mobx'
import type { ConversationId } from '#common/im/records.ts'
import { stored } from '#platform/storage.ts'
import type { StorageKey } from '#platform/storage-keys.ts'

interface Draft {
  title: string
  text: string
  /** Data of the input bar: the mentioned accounts, and the message that the draft replies to. */
  mentions?: unknown
  replied?: unknown
}

const textKey = (conversationId: ConversationId) => `chat_draft_${conversationId}` as const
const titleKey = (conversationId: ConversationId) => `chat_draft_title_${conversationId}` as const
const mentionsKey = (conversationId: ConversationId) => `chat_draft_mentions_${conversationId}` as const
const repliedKey = (conversationId: ConversationId) => `chat_draft_replied_${conversationId}` as const

/** Drafts of messages. The input bar stores them, and the conversation list shows them. */
class MessageDrafts {
  private readonly changed = new Map<ConversationId, Draft>()
  /** Texts that are being sent. They stay in the stored draft, so that they are not lost if the app is closed now. */
  private readonly sending: { conversationId: ConversationId; text: string }[] = []

  constructor() {
    makeAutoObservable<this, 'changed' | 'sending'>(this, { changed: observableShallow, sending: false })
    stored.onChangedElsewhere(/^chat_draft_(?:title_|mentions_|replied_)?(.+)/, id => this.reload(id as ConversationId))
  }

  /** Returns the draft of a conversation. Observable with MobX. */
  of(conversationId: ConversationId): Draft {
    return this.changed.get(conversationId) ?? readStored(conversationId)
  }

  keep(conversationId: ConversationId, draft: Draft): void {
    this.changed.set(conversationId, draft)
    this.store(conversationId)
  }

  /** Keeps the text in the stored draft until the chat contains it as a message. */
  async keepUntilListed(conversationId: ConversationId, text: string, isListed: Promise<unknown>): Promise<void> {
    const sent = { conversationId, text }
    this.changed.set(conversationId, this.of(conversationId))
    this.sending.push(sent)
    this.store(conversationId)
    await isListed.catch(() => {})
    this.sending.splice(this.sending.indexOf(sent), 1)
    this.store(conversationId)
  }

  private store(conversationId: ConversationId): void {
    const { title, text, mentions, replied } = this.of(conversationId)
    const unsent = this.sending.filter(sent => sent.conversationId === conversationId)
    storeText(titleKey(conversationId), title)
    storeText(textKey(conversationId), [...unsent.map(sent => sent.text), text].filter(Boolean).join('\n'))
    // Leaves out mentions if other texts stand before this one: mentions refer to positions in the text, which would be wrong.
    const hasMentions = unsent.length === 0 && mentions && Object.keys(mentions).length > 0
    storeText(mentionsKey(conversationId), hasMentions ? JSON.stringify(mentions) : '')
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

function storeText(key: StorageKey, text: string): void {
  if (text) stored.setText(key, text)
  else stored.remove(key)
}
