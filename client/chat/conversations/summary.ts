import { messageSummary } from '#client/chat/messages/summary.ts'
import { friendAddingText } from '#client/teams/notifications/friend-adding.ts'
import { MessageType, type SentMessage } from '#common/im/records.ts'
import { readJsonRecord, readRecord } from '#common/lenient.ts'
import { t } from './conversations-texts.ts'

type Last = Pick<SentMessage, 'messageType' | 'text' | 'attachment' | 'revokeAccountId'>

/** What a conversation's last message says in the list. */
export function lastMessageSummary(message: Last): string {
  if (message.revokeAccountId) return t.revoked
  return friendAddingSummary(message) ?? messageSummary(message)
}

/** Team notices have one common line, except the one that changes what members may do with each other. */
function friendAddingSummary({ messageType, attachment }: Last): string | undefined {
  if (messageType !== MessageType.notification) return undefined
  return friendAddingText(readJsonRecord(readRecord(readRecord(attachment).updatedTeamInfo).serverExtension))
}
