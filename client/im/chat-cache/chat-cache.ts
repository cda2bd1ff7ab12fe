import type { ConversationId } from '#common/im/records.ts'
import type { Im } from '#im/sdk/types.ts'
import { ChatSession } from './chat-session.ts'

/**
 * The chats that are open. Each has a session of its own, so a late answer for one never fills another;
 * pages of the same chat, such as its settings, share it.
 */
export class ChatCache {
  readonly #sessions = new Map<ConversationId, { session: ChatSession; holds: number }>()
  /** The chat that is before the person's eyes, "" when there is none. */
  watched: ConversationId = ''

  /** `undefined` unless the chat is open. */
  find(conversationId: ConversationId): ChatSession | undefined {
    return this.#sessions.get(conversationId)?.session
  }

  hold(conversationId: ConversationId, im: Pick<Im, 'account' | 'call' | 'follow'>): ChatSession {
    const open = this.#sessions.get(conversationId)
    if (open) {
      open.holds++
      return open.session
    }
    const session = new ChatSession(im, conversationId)
    this.#sessions.set(conversationId, { session, holds: 1 })
    void session.load()
    return session
  }

  release(session: ChatSession): void {
    const open = this.#sessions.get(session.conversationId)
    if (open?.session !== session || --open.holds > 0) return
    this.#sessions.delete(session.conversationId)
    session.dispose()
  }

  /** This chat gathers no unread count from now on. */
  watch(conversationId: ConversationId, im: Pick<Im, 'call'>): void {
    this.watched = conversationId
    void im.call('setCurrentConversation', { conversationId })
  }

  /** Another chat may have taken its place already. */
  lookAway(conversationId: ConversationId, im: Pick<Im, 'call'>): void {
    if (this.watched !== conversationId) return
    this.watched = ''
    void im.call('setCurrentConversation', { conversationId: '' })
  }
}
export const chatCache = new ChatCache()
