import { ImCode } from '#common/im/codes.ts'
import { MemberRole } from '#common/im/records.ts'
import { hasTeamRight } from '#common/im/teams.ts'
import { refusals } from '#common/refusals.ts'
import type { Defaulted, Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { statement } from '#server/core/statement.ts'
import { addColumns, createTable, type Migrations } from '#server/core/tables.ts'

/** For the values of the mode columns, see `Team` in common/im/records.ts. */
export interface TeamRow {
  id: string
  name: string
  avatar: string
  intro: string
  announcement: string
  ownerId: string
  memberLimit: number
  joinMode: 0 | 1 | 2
  agreeMode: 0 | 1
  inviteMode: 0 | 1
  updateInfoMode: 0 | 1
  updateExtensionMode: 0 | 1
  chatBannedMode: 0 | 1 | 2
  /** JSON in which features of the app keep their settings for the team. */
  extension: string
  createdAt: number
  updatedAt: number
  dismissedAt: number | null
  /** Set while the team is banned: members can then only read, revoke their messages and leave. */
  bannedAt: number | null
  bannedUntil: number
  banReason: string
}

/** A current member. When the account leaves, its row is deleted. */
export interface TeamMemberRow {
  teamId: string
  accountId: string
  role: MemberRole
  nick: string
  chatBanned: 0 | 1
  inviterId: string
  joinedAt: number
  updatedAt: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    teams: Defaulted<
      TeamRow,
      | 'avatar'
      | 'intro'
      | 'announcement'
      | 'joinMode'
      | 'agreeMode'
      | 'inviteMode'
      | 'updateInfoMode'
      | 'updateExtensionMode'
      | 'chatBannedMode'
      | 'extension'
      | 'bannedUntil'
      | 'banReason'
    >
    teamMembers: Defaulted<TeamMemberRow, 'role' | 'nick' | 'chatBanned' | 'inviterId'>
  }
}

export const teamTables: Migrations = {
  teams: async db => {
    await createTable(
      db,
      'teams',
      {
        id: 'text',
        name: 'text',
        avatar: { default: '' },
        intro: { default: '' },
        announcement: { default: '' },
        ownerId: 'text',
        memberLimit: 'number',
        joinMode: { default: 0 },
        agreeMode: { default: 1 },
        inviteMode: { default: 0 },
        updateInfoMode: { default: 0 },
        updateExtensionMode: { default: 0 },
        chatBannedMode: { default: 0 },
        extension: { default: '{}' },
        createdAt: 'number',
        updatedAt: 'number',
        dismissedAt: 'number?',
        bannedAt: 'number?',
      },
      { key: ['id'] },
    )
    await createTable(
      db,
      'teamMembers',
      {
        teamId: 'text',
        accountId: 'text',
        role: { default: 0 },
        nick: { default: '' },
        chatBanned: { default: 0 },
        inviterId: { default: '' },
        joinedAt: 'number',
        updatedAt: 'number',
      },
      { key: ['teamId', 'accountId'], indexes: { teamMembersByAccount: ['accountId'] } },
    )
  },
  'team bans': db => addColumns(db, 'teams', { bannedUntil: { default: 0 }, banReason: { default: '' } }, { indexes: { teamsByBan: ['bannedAt'] } }),
  // No longer used. Only earlier versions of the server write it.
  'drafts of teams': db => addColumns(db, 'teams', { draftId: 'text?' }),
}

const findMemberRow = statement<{ teamId: string; accountId: string }>()((db, value) =>
  db.selectFrom('teamMembers').selectAll().where('teamId', '=', value('teamId')).where('accountId', '=', value('accountId')),
)

const findMemberIds = statement<{ teamId: string }>()((db, value) =>
  db.selectFrom('teamMembers').select('accountId').where('teamId', '=', value('teamId')),
)

const findWritePermissions = statement<{ teamId: string; accountId: string }>()((db, value) =>
  db
    .selectFrom('teams')
    .leftJoin('teamMembers', join => join.onRef('teamMembers.teamId', '=', 'teams.id').on('teamMembers.accountId', '=', value('accountId')))
    .select(['teams.chatBannedMode', 'teams.dismissedAt', 'teams.bannedAt', 'teamMembers.role', 'teamMembers.chatBanned'])
    .where('teams.id', '=', value('teamId')),
)

export async function memberIds(db: Reader, teamId: string): Promise<string[]> {
  return (await findMemberIds(db, { teamId })).map(row => row.accountId)
}

/** Returns the accounts that share a team with this one. */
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

/** Refuses changes to a banned team. Members can still read, revoke their messages and leave. */
export async function refuseBanned(db: Reader, teamId: string): Promise<void> {
  const team = await db.selectFrom('teams').select('bannedAt').where('id', '=', teamId).executeTakeFirst()
  if (team?.bannedAt) refuse(refusals.teamBanned, ImCode.forbidden)
}

/** Returns why the account cannot write in the team, as an `ImCode`, or `undefined` if it can. */
export async function whyCannotWrite(db: Reader, teamId: string, accountId: string): Promise<number | undefined> {
  const [writer] = await findWritePermissions(db, { teamId, accountId })
  if (!writer || writer.dismissedAt) return ImCode.teamDismissed
  if (writer.role === null) return ImCode.notMember
  if (writer.bannedAt || writer.chatBannedMode === 2) return ImCode.teamMuted
  if (writer.role !== MemberRole.normal) return undefined
  if (writer.chatBannedMode === 1) return ImCode.teamMuted
  return writer.chatBanned ? ImCode.memberMuted : undefined
}

export async function mayMentionAll(db: Reader, teamId: string, accountId: string): Promise<boolean> {
  const columns = ['inviteMode', 'updateInfoMode', 'extension as serverExtension'] as const
  const [member, team] = await Promise.all([
    findMember(db, teamId, accountId),
    db.selectFrom('teams').select(columns).where('id', '=', teamId).executeTakeFirst(),
  ])
  return member !== undefined && team !== undefined && hasTeamRight('mentionAll', team, member.role)
}
