import { ImCode } from '#common/im/codes.ts'
import { conversationIdFor, readConversationId } from '#common/im/ids.ts'
import { type ConversationId, type MessageRef, P2P, TEAM } from '#common/im/records.ts'
import type { Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { findMember } from '#server/teams/membership.ts'

/** What people write to: one for all who take part, each of whom sees it through a conversation of its own. */
export interface Chat {
  key: string
  type: typeof P2P | typeof TEAM
  /** The team, or the peer of whoever asks. */
  target: string
}

export function p2pChat(own: string, peer: string): Chat {
  return { key: own < peer ? `1|${own}|${peer}` : `1|${peer}|${own}`, type: P2P, target: peer }
}

export function teamChat(teamId: string): Chat {
  return { key: `2|${teamId}`, type: TEAM, target: teamId }
}

export function chatOf(type: number, own: string, target: string): Chat {
  return type === TEAM ? teamChat(target) : p2pChat(own, target)
}

export function chatOfMessage(own: string, message: Pick<MessageRef, 'senderId' | 'receiverId' | 'conversationType'>): Chat {
  return chatOf(message.conversationType, own, readConversationId(conversationIdFor(own, message)).target)
}

/** The chat behind an account's conversation id; a team's only for its members. */
export async function openChat(db: Reader, account: string, conversationId: ConversationId): Promise<Chat> {
  const { type, target } = readConversationId(conversationId)
  if (type !== P2P && type !== TEAM) return refuse('unknown kind of conversation', ImCode.badArgument)
  if (type === TEAM && !(await findMember(db, target, account))) return refuse('不是群成员', ImCode.notMember)
  return chatOf(type, account, target)
}

export const openChatOfMessage = (db: Reader, account: string, message: MessageRef) => openChat(db, account, conversationIdFor(account, message))
