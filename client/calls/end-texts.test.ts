import { expect, test } from 'vitest'
import { CallEnd } from '#common/calls.ts'
import { language } from '#ui/language.ts'
import { endText } from './end-texts.ts'

test.each([
  // Columns: how the call ends, what the caller reads, and what the other person reads.
  [CallEnd.callerCancel, '', '对方取消'],
  [CallEnd.calleeReject, '对方已经拒绝', ''],
  [CallEnd.timeOut, '对方超时未响应', ''],
  [CallEnd.busy, '对方占线', ''],
  [CallEnd.otherAccepted, '其他端已经接听', '其他端已经接听'],
  [CallEnd.otherRejected, '其他端已经拒绝', '其他端已经拒绝'],
  [CallEnd.hangUp, '', ''],
  [CallEnd.peerDisconnected, '对方网络中断，通话已结束', '对方网络中断，通话已结束'],
  [CallEnd.disconnected, '网络中断，通话已结束', '网络中断，通话已结束'],
])('a call that ends with code %i shows "%s" to the caller, and "%s" to the person who was called', (end, caller, called) => {
  language.choose('zh')
  const call = { callId: '1', callType: 1 as const, callerId: 'anna', members: [], version: 1 }
  expect([endText(end, call, 'anna'), endText(end, call, 'ben')]).toEqual([caller, called])
})

test('the last member of a team call reads why it has ended, but a member who did not answer is not told so', () => {
  language.choose('en')
  const member = { microphone: false, camera: false }
  const members = [
    { ...member, accountId: 'ben', state: 'joined' as const },
    { ...member, accountId: 'carl', state: 'invited' as const },
  ]
  const call = { callId: '1', callType: 1 as const, callerId: 'anna', teamId: 't', members, version: 1 }
  const ends = [CallEnd.hangUp, CallEnd.calleeReject, CallEnd.timeOut, CallEnd.normal]
  expect(ends.map(end => endText(end, call, 'ben'))).toEqual(['Group call ended', 'Group call ended', 'Timeout and no response', ''])
  expect(ends.map(end => endText(end, call, 'carl'))).toEqual(['Group call ended', 'Group call ended', '', ''])
})
