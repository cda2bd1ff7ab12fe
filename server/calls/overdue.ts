import { CallEnd, callLimits } from '#common/calls.ts'
import type { App } from '#server/core/app.ts'
import type { Database } from '#server/core/database.ts'
import { changeCall, queueCallChange } from './changes.ts'
import { leave } from './rules.ts'
import type { MemberRow, StoredCall } from './tables.ts'

const keptFor = 3600_000
/** Milliseconds without data, after which a device in a call is disconnected. Other devices get more time. */
const disconnectAfter = 8000
/** Milliseconds without data, after which other members see that the device has lost its connection. */
const lostAfter = 3000

type Waiting = Awaited<ReturnType<typeof findWaiting>>[number]

/** Ends calls that nobody answers. Removes members who have lost the connection and do not return in time. */
export async function endOverdue(app: App): Promise<void> {
  const now = app.db.now()
  for (const member of await findWaiting(app)) {
    const lostAt = member.state === 'joined' ? lostSince(app, member, now) : 0
    if (member.state === 'invited' ? member.startedAt <= now - callLimits.ringsFor : lostAt > 0 && isOver(member, now))
      await removeMember(app.db, member)
    else if (member.state === 'joined' && lostAt > 0 !== member.lostAt > 0) await setLost(app.db, member, lostAt)
  }
}

const findWaiting = ({ db }: App) =>
  db.read
    .selectFrom('callMembers')
    .innerJoin('calls', 'calls.id', 'callMembers.callId')
    .select(['callId', 'accountId', 'state', 'lostAt', 'startedAt'])
    .where('state', 'in', ['invited', 'joined'])
    .execute()

const isOver = ({ lostAt }: Waiting, now: number) => lostAt > 0 && lostAt <= now - callLimits.reconnectWithin

/** Returns when the member's device lost its connection, or 0 while it is connected. */
function lostSince({ devices }: App, { accountId, callId, lostAt }: Waiting, now: number): number {
  const withCall = [...devices.of(accountId)].filter(device => device.callId === callId)
  if (withCall.length === 0) return now
  const silences = withCall.flatMap(device => device.probe?.(disconnectAfter) ?? [])
  // The device is connected to another server, which checks its connection.
  if (silences.length === 0) return lostAt
  const silent = Math.min(...silences)
  return silent > lostAfter ? now - silent : 0
}

const removeMember = (db: Database, waiting: Waiting) =>
  changeMember(db, waiting, (call, member, now) => leave(call, member, member.state === 'invited' ? CallEnd.timeOut : CallEnd.disconnected, now))

/** Stores when a member has lost the connection, or 0 when it is back. Notifies the other members of both. */
const setLost = (db: Database, waiting: Waiting, lostAt: number) =>
  changeMember(db, waiting, (_, member) => {
    member.lostAt = lostAt
  })

/** Changes a member, unless the member's state has changed meanwhile. */
async function changeMember(
  db: Database,
  { callId, accountId, state }: Waiting,
  change: (call: StoredCall, member: MemberRow, now: number) => void,
): Promise<void> {
  await queueCallChange(db, tx =>
    changeCall(tx, callId, call => {
      const member = call.members.find(other => other.accountId === accountId)
      if (member?.state === state) change(call, member, tx.now)
    }),
  )
}

export async function forgetEnded(db: Database): Promise<void> {
  await db.write(async tx => {
    const old = tx
      .selectFrom('calls')
      .select('id')
      .where('endedAt', '>', 0)
      .where('endedAt', '<=', tx.now - keptFor)
    await tx.deleteFrom('callMembers').where('callId', 'in', old).execute()
    await tx.deleteFrom('calls').where('id', 'in', old).execute()
  })
}
