import type { ConversationId } from '#common/im/records.ts'
import type { Im } from '#im/sdk/types.ts'
import { ChatSession } from './chat-session.ts'

/** Sessions of the open chats. All pages of a chat, such as its settings, share one session. */
export class ChatCache {
  readonly #sessions = new Map<ConversationId, { session: ChatSession; holds: number }>()
  /** The chat on the screen, or "". */
  chatOnScreen: ConversationId = ''

  /** Returns `undefined` if the chat is not open. */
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

  /** Called when the chat appears on the screen. New messages there do not count as unread. */
  setChatOnScreen(conversationId: ConversationId, im: Pick<Im, 'call'>): void {
    this.chatOnScreen = conversationId
    void im.call('setCurrentConversation', { conversationId })
  }

  /** Called when the chat leaves the screen. Does nothing if another chat has already appeared there. */
  clearChatOnScreen(conversationId: ConversationId, im: Pick<Im, 'call'>): void {
    if (this.chatOnScreen !== conversationId) return
    this.chatOnScreen = ''
    void im.call('setCurrentConversation', { conversationId: '' })
  }
}
export const chatCache = new ChatCache()
