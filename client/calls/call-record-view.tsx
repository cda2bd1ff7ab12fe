import { Phone, Video } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { CallType } from '#common/calls.ts'
import { readConversationId } from '#common/im/ids.ts'
import { TEAM } from '#common/im/records.ts'
import { readInt, readList, readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { callBack } from './call-people.tsx'
import css from './call-record-view.module.css'

const t = texts({
  voice: ['语音通话', 'Voice call'],
  video: ['视频通话', 'Video call'],
  talked: ['通话时长', 'Call'],
  cancelled: ['已取消', 'Canceled'],
  refused: ['已拒绝', 'Refused'],
  missed: ['未接听', 'Time Out'],
  busy: ['忙线未接听', 'Busy'],
  notInTeams: ['群通话记录不支持回拨', 'Group calls cannot be called back'],
})

/** The record of a call in its chat, with the outcome. A tap calls back. */
export const CallRecordView = observer(function CallRecordView({ message, chat }: ViewProps) {
  const record = readRecord(message.attachment)
  const callType = record.type === CallType.video ? CallType.video : CallType.audio
  const { type, target } = readConversationId(message.conversationId)
  const redial = () => (type === TEAM ? showAppToast(t.notInTeams) : void callBack(target, callType))
  return (
    <button type="button" className={css.record} data-own={message.isSelf || undefined} disabled={!chat} onClick={redial}>
      {callType === CallType.video ? <Video aria-label={t.video} /> : <Phone aria-label={t.voice} />}
      {outcomeOf(record)}
    </button>
  )
})

function outcomeOf({ status, durations }: ReturnType<typeof readRecord>): string {
  if (status !== 1) return ['', '', t.cancelled, t.refused, t.missed, t.busy][readInt(status)] ?? ''
  const [seconds] = readList(durations, each => readInt(readRecord(each).duration))
  return seconds === undefined ? t.talked : `${t.talked} ${formatPlayTime(seconds * 1000)}`
}
