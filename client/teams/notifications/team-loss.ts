import { MessageType, TeamNoticeType } from '#common/im/records.ts'
import { readList, readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'

/** Whether these messages of a team say that I am no longer in it, through somebody else. */
export function teamLossIn(messages: readonly Message[], own: string): 'dismissed' | 'removed' | undefined {
  for (const { messageType, attachment, senderId } of messages) {
    const { type, targetIds } = readRecord(attachment)
    if (messageType !== MessageType.notification) continue
    if (type === TeamNoticeType.dismiss && senderId !== own) return 'dismissed'
    if (type === TeamNoticeType.kick && readList(targetIds, id => readText(id)).includes(own)) return 'removed'
  }
  return undefined
}
