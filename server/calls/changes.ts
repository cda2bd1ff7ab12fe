import { CallEnd, CallType } from '#common/calls.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { Database, Tx } from '#server/core/database.ts'
import type { Device } from '#server/core/devices.ts'
import { storeMessage } from '#server/im/messages.ts'
import { extensionOfSender } from '#server/im/sender-badges.ts'
import { findUser } from '#server/people/users.ts'
import { recordStatus } from './rules.ts'
import { findCall, insertCall, type MemberRow, type StoredCall, showCall, updateCall } from './tables.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** A call was created or has changed. `before`: the states of its members before the change. */
    callChanged: { call: StoredCall; before: MemberStates }
  }
}

/** Runs the changes to all calls one after another. Otherwise, an account could end up in two calls at once. */
export function queueCallChange<T>(db: Database, work: (tx: Tx) => Promise<T>): Promise<T> {
  return db.write(async tx => {
    await tx.lock('calls')
    return work(tx)
  })
}

/** Stores a new call and notifies the members' devices. */
export async function beginCall(tx: Tx, call: StoredCall): Promise<void> {
  await insertCall(tx, call)
  if (call.endedAt) await writeRecord(tx, call)
  await notifyMembers(tx, call, statesOf(call))
}

/**
 * Changes a call that has not ended. Notifies the members' devices if anything is different. `by`: the device that asks for
 * the change.
 */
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
  await notifyMembers(tx, call, before, by)
  return call
}

type MemberStates = ReadonlyMap<string, MemberRow['state']>
const statesOf = ({ members }: StoredCall): MemberStates => new Map(members.map(({ accountId, state }) => [accountId, state]))

async function notifyMembers(tx: Tx, stored: StoredCall, before: MemberStates, by?: Device): Promise<void> {
  const call = showCall(stored, tx.now)
  const { devices } = tx
  const ends = (accountId: string, reason: CallEnd, where: (device: Device) => boolean) =>
    devices.sendLive(accountId, 'onCallEnd', { callId: call.callId, reason }, where)
  const hasCall = (device: Device) => device.callId === call.callId
  tx.afterCommit(() => {
    for (const { accountId, state, end = CallEnd.normal } of call.members) {
      const previousState = before.get(accountId)
      if (state === 'invited') devices.sendLive(accountId, 'onCallChanged', { call })
      else if (state === 'joined') {
        devices.sendLive(accountId, 'onCallChanged', { call }, hasCall)
        if (previousState === 'invited') ends(accountId, CallEnd.otherAccepted, device => !hasCall(device))
      } else if (previousState === 'joined') ends(accountId, end, hasCall)
      else if (previousState === 'invited') {
        const isOwnRefusal = by?.session.accountId === accountId
        ends(accountId, end, device => !isOwnRefusal || device === by)
        if (isOwnRefusal) ends(accountId, CallEnd.otherRejected, device => device !== by)
      }
    }
  })
  await tx.emit('callChanged', { call: stored, before })
}

/** Writes a message about the ended call into the chat of its two members. */
async function writeRecord(tx: Tx, call: StoredCall): Promise<void> {
  const { id, callType, callerId, teamId, connectedAt, endedAt, members } = call
  const called = members.find(({ accountId }) => accountId !== callerId)
  if (teamId !== null || !called) return
  const status = recordStatus(call)
  // The duration ends when the first member loses the connection.
  const talkedUntil = Math.min(...members.map(({ lostAt }) => lostAt || endedAt))
  const duration = connectedAt && Math.max(0, Math.floor((talkedUntil - connectedAt) / 1000))
  const caller = await findUser(tx, callerId)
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
    serverExtension: caller && extensionOfSender(caller, tx.now),
    // Only missed calls count as unread.
    messageConfig: { readReceiptEnabled: false, lastMessageUpdateEnabled: true, unreadEnabled: status !== 1 && status !== 3 },
  })
}
