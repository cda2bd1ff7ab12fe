import { type Call, CallEnd } from '#common/calls.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  busy: ['对方占线', 'Other party is busy'],
  refused: ['对方已经拒绝', 'remote user rejected'],
  noAnswer: ['对方超时未响应', 'Timeout and no response'],
  cancelled: ['对方取消', 'The call was canceled'],
  answeredElsewhere: ['其他端已经接听', 'The other client has answered the call'],
  refusedElsewhere: ['其他端已经拒绝', 'The other client has rejected the call'],
  lost: ['网络中断，通话已结束', 'The network was lost, and the call has ended'],
  peerLost: ['对方网络中断，通话已结束', 'The other side has lost the network, and the call has ended'],
  teamCallEnded: ['群呼已结束', 'Group call ended'],
})

/** Why a person did not answer the call. "" if the call has ended for any other reason. */
export function noAnswerText(end: CallEnd | undefined): string {
  if (end === CallEnd.busy) return t.busy
  if (end === CallEnd.calleeReject) return t.refused
  return end === CallEnd.timeOut ? t.noAnswer : ''
}

/** Tells the user why the call has ended. "" if the user needs no explanation. */
export function endText(end: CallEnd, { teamId, callerId, members }: Call, me: string): string {
  if (end === CallEnd.otherAccepted) return t.answeredElsewhere
  if (end === CallEnd.otherRejected) return t.refusedElsewhere
  if (end === CallEnd.disconnected) return t.lost
  const why = noAnswerText(end)
  if (why && callerId === me) return why
  const isWaitedFor = members.some(({ accountId, state }) => accountId === me && state === 'invited')
  if (end === CallEnd.timeOut && isWaitedFor) return ''
  if (teamId && end !== CallEnd.normal) return end === CallEnd.timeOut ? t.noAnswer : t.teamCallEnded
  if (end === CallEnd.peerDisconnected) return t.peerLost
  return end === CallEnd.callerCancel && callerId !== me ? t.cancelled : ''
}
