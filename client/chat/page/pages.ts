import { aiTalksPage } from '#client/chat/ai/pages.ts'
import { aiUserOf, isAiAccount } from '#common/ai.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { type ConversationId, type MessageRef, P2P, TEAM } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { session } from '#im/session.ts'
import { definePage, returnToPage } from '#ui/navigation.tsx'

export interface ChatPageProps {
  conversationId: ConversationId
  /** Opens at the message of this time instead of the newest. */
  anchorTime?: number
}
export const chatPage = definePage<ChatPageProps>('chat', () => import(`./chat-page.tsx`))

/** Opens the chat with an account. For an AI user, opens the list of all chats with it, since there may be several. */
export function openChatWith(accountId: string): void {
  if (isAiAccount(accountId) && accountId === aiUserOf(accountId)) returnToPage(aiTalksPage, { accountId })
  else returnToPage(chatPage, { conversationId: conversationIdOf(session.accountId, P2P, accountId) })
}

export function openTeamChat(teamId: string): void {
  returnToPage(chatPage, { conversationId: conversationIdOf(session.accountId, TEAM, teamId) })
}

/** Opens a chat, and scrolls to a message. */
export function openChatAt(session: ChatSession, message: MessageRef): void {
  returnToPage(chatPage, { conversationId: session.conversationId })
  session.setScrollTarget(message)
}
