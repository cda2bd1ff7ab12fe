import type { Call, CallEnd, CallMember, CallType } from '#common/calls.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { addColumns, createTable, type Migrations } from '#server/core/tables.ts'

interface CallRow {
  id: string
  callType: CallType
  callerId: string
  teamId: string | null
  teamName: string | null
  version: number
  startedAt: number
  /** When the first person answered. 0 before that. */
  connectedAt: number
  /** 0 while the call goes on. Ended calls are kept for an hour, so that a repeated request cannot start them again. */
  endedAt: number
  forwarder: string | null
}

export interface MemberRow {
  callId: string
  accountId: string
  position: number
  state: CallMember['state']
  /** Name of the device that is in the call. "" while it rings. */
  device: string
  end: CallEnd | null
  microphone: 0 | 1
  camera: 0 | 1
  /** When the device lost its connection. 0 while it is connected. */
  lostAt: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    calls: CallRow
    callMembers: MemberRow
  }
}

export const callTables: Migrations = {
  calls: async db => {
    await createTable(
      db,
      'calls',
      {
        id: 'text',
        callType: 'number',
        callerId: 'text',
        teamId: 'text?',
        version: 'number',
        startedAt: 'number',
        connectedAt: 'number',
        endedAt: 'number',
        forwarder: 'text?',
      },
      { key: ['id'], indexes: { callsByEnd: ['endedAt'] } },
    )
    await createTable(
      db,
      'callMembers',
      {
        callId: 'text',
        accountId: 'text',
        position: 'number',
        state: 'text',
        device: 'text',
        end: 'number?',
        microphone: 'number',
        camera: 'number',
        lostAt: 'number',
      },
      { key: ['callId', 'accountId'], indexes: { callMembersByAccount: ['accountId'], callMembersByState: ['state'] } },
    )
  },
  'names of teams in calls': db => addColumns(db, 'calls', { teamName: 'text?' }),
}

export interface StoredCall extends CallRow {
  members: MemberRow[]
}

export async function findCall(db: Reader, id: string): Promise<StoredCall | undefined> {
  const [call, members] = await Promise.all([
    db.selectFrom('calls').selectAll().where('id', '=', id).executeTakeFirst(),
    db.selectFrom('callMembers').selectAll().where('callId', '=', id).orderBy('position').execute(),
  ])
  return call && { ...call, members }
}

/** Returns the id of the call that the account is in, or that rings for it. */
export async function callOf(db: Reader, accountId: string): Promise<string | undefined> {
  const member = await db
    .selectFrom('callMembers')
    .select('callId')
    .where('accountId', '=', accountId)
    .where('state', '!=', 'left')
    .executeTakeFirst()
  return member?.callId
}

export async function insertCall(tx: Tx, { members, ...call }: StoredCall): Promise<void> {
  await tx.insertInto('calls').values(call).execute()
  await tx.insertInto('callMembers').values(members).execute()
}

export async function updateCall(tx: Tx, { id, members, ...call }: StoredCall): Promise<void> {
  await tx.updateTable('calls').set(call).where('id', '=', id).execute()
  for (const { callId, accountId, ...member } of members) {
    await tx.updateTable('callMembers').set(member).where('callId', '=', callId).where('accountId', '=', accountId).execute()
  }
}

export function showCall(call: StoredCall, now: number): Call {
  const { id: callId, callType, callerId, teamId, teamName, forwarder, connectedAt, version } = call
  return {
    callId,
    callType,
    callerId,
    ...(teamId === null ? {} : { teamId, teamName: teamName ?? undefined }),
    members: call.members.map(({ accountId, state, end, lostAt, microphone, camera }) => ({
      accountId,
      state,
      ...(end === null ? {} : { end }),
      ...(state === 'joined' && lostAt > 0 ? { isLost: true } : {}),
      microphone: microphone === 1,
      camera: camera === 1,
    })),
    ...(connectedAt ? { seconds: Math.floor((now - connectedAt) / 1000) } : {}),
    ...(forwarder === null ? {} : { forwarder }),
    version,
  }
}
