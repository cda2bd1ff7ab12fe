import { CallEnd } from '#common/calls.ts'
import { ImCode } from '#common/im/codes.ts'
import { refuse } from '#server/core/refusal.ts'
import type { MemberRow, StoredCall } from './tables.ts'

/** Refuses a request because the call has ended. Also used for people outside the call, who must learn nothing about it. */
export const refuseEnded = () => refuse(['通话已结束', 'The call has ended'], ImCode.notFound)

const inState = (call: StoredCall, state: MemberRow['state']) => call.members.filter(member => member.state === state)

export function join(call: StoredCall, member: MemberRow, device: string, now: number): void {
  Object.assign(member, { state: 'joined', device })
  if (!call.connectedAt) call.connectedAt = now
}

/** Takes a member out of the call. Ends the call if nobody is left to talk to. */
export function leave(call: StoredCall, member: MemberRow, end: CallEnd, now: number): void {
  Object.assign(member, { state: 'left', end, microphone: 0, camera: 0 })
  const joined = inState(call, 'joined')
  const isAwaited = joined.length === 1 && inState(call, 'invited').length > 0
  if (joined.length > 1 || isAwaited) return
  call.endedAt = now
  const others = endForOthers(call, end)
  for (const other of call.members) if (other.state !== 'left') Object.assign(other, { state: 'left', end: others, microphone: 0, camera: 0 })
}

export function endOfHangup(call: StoredCall, { accountId, state }: MemberRow): CallEnd {
  if (state === 'invited') return CallEnd.calleeReject
  if (!call.connectedAt) return CallEnd.callerCancel
  return accountId === call.callerId ? CallEnd.hangUp : CallEnd.beHangUp
}

function endForOthers(call: StoredCall, end: CallEnd): CallEnd {
  if (end !== CallEnd.disconnected) return end
  return call.connectedAt ? CallEnd.peerDisconnected : CallEnd.callerCancel
}

/** Status in the chat message about the call: 1 completed, 2 cancelled, 3 refused, 4 not answered, 5 busy. */
export function recordStatus({ connectedAt, members }: StoredCall): 1 | 2 | 3 | 4 | 5 {
  if (connectedAt) return 1
  const end = members.at(-1)?.end
  if (end === CallEnd.calleeReject) return 3
  if (end === CallEnd.timeOut) return 4
  return end === CallEnd.busy ? 5 : 2
}
