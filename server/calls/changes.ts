import { CallEnd, CallType } from '#common/calls.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { Database, Tx } from '#server/core/database.ts'
import type { Device } from '#server/core/devices.ts'
import { storeMessage } from '#server/im/messages.ts'
import { recordStatus } from './rules.ts'
import { findCall, insertCall, type MemberRow, type StoredCall, showCall, updateCall } from './tables.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** Also a new call. `before`: the states of its members. */
    callChanged: { call: StoredCall; before: MemberStates }
  }
}

/** Everything that happens to calls takes turns: two people who act at once find the same picture, and nobody is in two calls. */
export function inTurn<T>(db: Database, work: (tx: Tx) => Promise<T>): Promise<T> {
  return db.write(async tx => {
    await tx.lock('calls')
    return work(tx)
  })
}

/** Keeps a new call, and tells everybody whose phone rings. The caller has the answer. */
export async function beginCall(tx: Tx, call: StoredCall): Promise<void> {
  await insertCall(tx, call)
  if (call.endedAt) await writeRecord(tx, call)
  await tell(tx, call, statesOf(call))
}

/** Changes a call that has not ended, and tells everybody concerned, if anything is new; `by` is the device that has asked for it. */
export async function changeCall(tx: Tx, id: string, change: (call: StoredCall) => void, by?: Device): Promise<StoredCall | undefined> {
  const call = await findCall(tx, id)
  if (!call || call.endedAt) return undefined
  const before = statesOf(call)
  const known = JSON.stringify(call)
  change(call)
  if (JSON.stringify(call) === known) return call
  call.version++
  await updateCall(tx, call)
  if (call.endedAt) await writeRecord(tx, call)
  await tell(tx, call, before, by)
  return call
}

type MemberStates = ReadonlyMap<string, MemberRow['state']>
const statesOf = ({ members }: StoredCall): MemberStates => new Map(members.map(({ accountId, state }) => [accountId, state]))

async function tell(tx: Tx, stored: StoredCall, before: MemberStates, by?: Device): Promise<void> {
  const call = showCall(stored, tx.now)
  const { devices } = tx
  const ends = (accountId: string, reason: CallEnd, where: (device: Device) => boolean) =>
    devices.sendLive(accountId, 'onCallEnd', { callId: call.callId, reason }, where)
  const hasCall = (device: Device) => device.callId === call.callId
  tx.afterCommit(() => {
    for (const { accountId, state, end = CallEnd.normal } of call.members) {
      const was = before.get(accountId)
      if (state === 'invited') devices.sendLive(accountId, 'onCallChanged', { call })
      else if (state === 'joined') {
        devices.sendLive(accountId, 'onCallChanged', { call }, hasCall)
        if (was === 'invited') ends(accountId, CallEnd.otherAccepted, device => !hasCall(device))
      } else if (was === 'joined') ends(accountId, end, hasCall)
      else if (was === 'invited') {
        const isOwnRefusal = by?.session.accountId === accountId
        ends(accountId, end, device => !isOwnRefusal || device === by)
        if (isOwnRefusal) ends(accountId, CallEnd.otherRejected, device => device !== by)
      }
    }
  })
  await tx.emit('callChanged', { call: stored, before })
}

/** What stays of a call between two people, in their chat. */
async function writeRecord(tx: Tx, call: StoredCall): Promise<void> {
  const { id, callType, callerId, teamId, connectedAt, endedAt, members } = call
  const called = members.find(({ accountId }) => accountId !== callerId)
  if (teamId !== null || !called) return
  const status = recordStatus(call)
  // Whoever has lost the connection heard nothing any more, long before they were taken out.
  const talkedUntil = Math.min(...members.map(({ lostAt }) => lostAt || endedAt))
  const duration = connectedAt && Math.max(0, Math.floor((talkedUntil - connectedAt) / 1000))
  await storeMessage(tx, {
    conversationType: P2P,
    senderId: callerId,
    receiverId: called.accountId,
    messageType: MessageType.call,
    text: 'avCallMessage',
    attachment: {
      type: callType === CallType.video ? 2 : 1,
      channelId: id,
      status,
      durations: status === 1 ? members.map(({ accountId }) => ({ accountId, duration })) : [],
    },
    // Only a call that was missed is news.
    messageConfig: { readReceiptEnabled: false, lastMessageUpdateEnabled: true, unreadEnabled: status !== 1 && status !== 3 },
  })
}
