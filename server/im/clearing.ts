import { serviceAccounts } from '#common/accounts.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { type CustomNotification, MemberRole, TEAM } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { findMember, memberIds, refuseBanned } from '#server/people/membership.ts'
import { hasVip } from '#server/people/standing.ts'
import { teamChat } from './chats.ts'
import { newestTime } from './conversations.ts'

/** Empties the team's history for all who are in it now; who comes later does not see it anyway. Until somebody writes, the chat is in nobody's list. */
export async function clearTeamHistory(tx: Tx, account: string, teamId: string): Promise<void> {
  const member = await findMember(tx, teamId, account)
  if (!member || member.role === MemberRole.normal) refuse(['只有群主和管理员可以清空聊天记录', 'Only the owner and managers may clear the history'])
  if (!(await hasVip(tx, account, tx.now))) refuse(['开通VIP后才能清空群聊天记录', 'With VIP you can clear the history of a group'])
  await refuseBanned(tx, teamId)
  const chat = teamChat(teamId).key
  await tx.takeTurn(chat)
  const clearTimestamp = await newestTime(tx, chat)
  const cleared = { clearedUpTo: clearTimestamp, unread: 0, readTime: clearTimestamp, updatedAt: clearTimestamp, listed: 0 as const }
  await tx.updateTable('conversations').set(cleared).where('chat', '=', chat).execute()
  const notice = { type: 'clearHistory', clearTimestamp, conversationType: TEAM, targetId: teamId }
  const notification: CustomNotification = {
    senderId: serviceAccounts.system,
    receiverId: teamId,
    conversationType: TEAM,
    content: JSON.stringify(notice),
  }
  const members = await memberIds(tx, teamId)
  await tx.deliver(members, 'onCustomNotifications', { notifications: [notification] })
  for (const id of members) await tx.deliver(id, 'onConversationDeleted', { conversationIds: [conversationIdOf(id, TEAM, teamId)] })
}
