import { ImCode } from '#common/im/codes.ts'
import { MemberRole } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import type { Reader } from '#server/core/database.ts'
import { statement } from '#server/core/statement.ts'
import type { TeamMemberRow } from './tables.ts'

const findMemberRow = statement<{ teamId: string; accountId: string }>()((db, value) =>
  db.selectFrom('teamMembers').selectAll().where('teamId', '=', value('teamId')).where('accountId', '=', value('accountId')),
)

const findMemberIds = statement<{ teamId: string }>()((db, value) =>
  db.selectFrom('teamMembers').select('accountId').where('teamId', '=', value('teamId')),
)

const findWriter = statement<{ teamId: string; accountId: string }>()((db, value) =>
  db
    .selectFrom('teams')
    .leftJoin('teamMembers', join => join.onRef('teamMembers.teamId', '=', 'teams.id').on('teamMembers.accountId', '=', value('accountId')))
    .select(['teams.chatBannedMode', 'teams.dismissedAt', 'teams.bannedAt', 'teamMembers.role', 'teamMembers.chatBanned'])
    .where('teams.id', '=', value('teamId')),
)

export async function memberIds(db: Reader, teamId: string): Promise<string[]> {
  return (await findMemberIds(db, { teamId })).map(row => row.accountId)
}

/** Everybody who is in a team with the account. */
export async function teamMatesOf(db: Reader, accountId: string): Promise<string[]> {
  const rows = await db
    .selectFrom('teamMembers as own')
    .innerJoin('teamMembers as mate', 'mate.teamId', 'own.teamId')
    .select('mate.accountId')
    .distinct()
    .where('own.accountId', '=', accountId)
    .where('mate.accountId', '!=', accountId)
    .execute()
  return rows.map(row => row.accountId)
}

export async function findMember(db: Reader, teamId: string, accountId: string): Promise<TeamMemberRow | undefined> {
  const [member] = await findMemberRow(db, { teamId, accountId })
  return member
}

/** Why the account may not write in the team, as a result code; `undefined` when it may. */
export async function writeRefusal(db: Reader, teamId: string, accountId: string): Promise<number | undefined> {
  const [writer] = await findWriter(db, { teamId, accountId })
  if (!writer || writer.dismissedAt) return ImCode.teamDismissed
  if (writer.role === null) return ImCode.notMember
  if (writer.bannedAt || writer.chatBannedMode === 2) return ImCode.teamMuted
  if (writer.role !== MemberRole.normal) return undefined
  if (writer.chatBannedMode === 1) return ImCode.teamMuted
  return writer.chatBanned ? ImCode.memberMuted : undefined
}

export async function mayMentionAll(db: Reader, teamId: string, accountId: string): Promise<boolean> {
  const member = await findMember(db, teamId, accountId)
  if (!member) return false
  if (member.role !== MemberRole.normal) return true
  const team = await db.selectFrom('teams').select('extension').where('id', '=', teamId).executeTakeFirst()
  return readJsonRecord(team?.extension).aitPrivilege !== 'manager'
}
