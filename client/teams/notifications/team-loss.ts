import { MessageType, TeamNoticeType } from '#common/im/records.ts'
import { readList, readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['提醒', 'Tip'],
  dismissed: ['该群聊已被解散', 'This group is disbanded'],
  removed: ['您已被移除群聊', 'You have been kicked'],
  ok: ['确认', 'OK'],
})

export type TeamLoss = 'dismissed' | 'removed'

/** Whether these messages of a team say that I am no longer in it, through somebody else. */
export function teamLossIn(messages: readonly Message[], own: string): TeamLoss | undefined {
  for (const { messageType, attachment, senderId } of messages) {
    const { type, targetIds } = readRecord(attachment)
    if (messageType !== MessageType.notification) continue
    if (type === TeamNoticeType.dismiss && senderId !== own) return 'dismissed'
    if (type === TeamNoticeType.kick && readList(targetIds, id => readText(id)).includes(own)) return 'removed'
  }
  return undefined
}
