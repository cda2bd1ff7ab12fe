import { formatChinaTime } from '#common/china-time.ts'
import { ImCode } from '#common/im/codes.ts'
import { MessageType, TEAM, type Team, type TeamMember, type TeamNoticeAttachment } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import { refusals } from '#common/refusals.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { storeMessage } from '#server/im/messages.ts'
import type { TeamMemberRow, TeamRow } from '#server/people/membership.ts'

/** Includes dismissed teams. */
function teams(db: Reader) {
  return db
    .selectFrom('teams')
    .selectAll('teams')
    .select(eb =>
      eb
        .selectFrom('teamMembers')
        .select(({ fn }) => fn.countAll<number>().as('count'))
        .whereRef('teamMembers.teamId', '=', 'teams.id')
        .as('memberCount'),
    )
}

/** `isMember`: whether the record is for a member. Others do not get the announcement. */
export async function teamRecord(db: Reader, teamId: string, isMember = true): Promise<Team> {
  const team = await teams(db).where('id', '=', teamId).executeTakeFirst()
  return team ? showTeam(team, isMember) : refuse(refusals.noTeam, ImCode.notFound)
}

export async function teamRecords(db: Reader, teamIds: readonly string[], asker: string): Promise<Team[]> {
  if (teamIds.length === 0) return []
  const found = await teams(db).where('id', 'in', teamIds).execute()
  const own = await db.selectFrom('teamMembers').select('teamId').where('accountId', '=', asker).where('teamId', 'in', teamIds).execute()
  const joined = new Set(own.map(row => row.teamId))
  return found.map(team => showTeam(team, joined.has(team.id)))
}

export async function joinedTeams(db: Reader, account: string): Promise<Team[]> {
  const own = db.selectFrom('teamMembers').select('teamId').where('accountId', '=', account)
  const found = await teams(db).where('id', 'in', own).orderBy('createdAt', 'desc').execute()
  return found.map(team => showTeam(team, true))
}

function showTeam(team: TeamRow & { memberCount: number | null }, isMember: boolean): Team {
  const isBanned = team.bannedAt !== null
  return {
    teamId: team.id,
    teamType: 1,
    name: team.name,
    avatar: team.avatar,
    intro: team.intro,
    announcement: isMember ? team.announcement : '',
    createTime: team.createdAt,
    ownerAccountId: team.ownerId,
    memberCount: team.memberCount ?? 0,
    memberLimit: team.memberLimit,
    joinMode: team.joinMode,
    agreeMode: team.agreeMode,
    inviteMode: team.inviteMode,
    updateInfoMode: team.updateInfoMode,
    updateExtensionMode: team.updateExtensionMode,
    chatBannedMode: isBanned ? 2 : team.chatBannedMode,
    isValidTeam: isMember && team.dismissedAt === null,
    isTeamEffective: !isBanned,
    serverExtension: showExtension(team.extension, isBanned),
    ...(isBanned ? { ban: { reason: team.banReason, until: formatChinaTime(team.bannedUntil) } } : {}),
  }
}

/** Keys in a team's `serverExtension` that the app cannot change: its values are ignored. */
export const serviceKeys = ['status', 'yxAllowAt', 'lastOpt', 'im_ui_kit_group']
const bannedStatus = 3

/** Adds older names of two settings, which some apps still read. */
function showExtension(extension: string, isBanned: boolean): string {
  const keys = readJsonRecord(extension)
  const { aitPrivilege, lastOption } = keys
  return JSON.stringify({
    ...keys,
    ...(aitPrivilege === undefined ? {} : { yxAllowAt: aitPrivilege }),
    ...(lastOption === undefined ? {} : { lastOpt: lastOption === 'aitPrivilege' ? 'yxAllowAt' : lastOption }),
    ...(isBanned ? { status: bannedStatus } : {}),
  })
}

export function showMember(member: TeamMemberRow, inTeam = true): TeamMember {
  return {
    teamId: member.teamId,
    accountId: member.accountId,
    memberRole: member.role,
    teamNick: member.nick,
    joinTime: member.joinedAt,
    updateTime: member.updatedAt,
    inTeam,
    chatBanned: member.chatBanned === 1,
    invitorAccountId: member.inviterId,
  }
}

/** Adds a line to the chat that says what `by` has done. */
export async function writeNotice(tx: Tx, teamId: string, by: string, attachment: TeamNoticeAttachment): Promise<void> {
  await storeMessage(tx, { conversationType: TEAM, messageType: MessageType.notification, senderId: by, receiverId: teamId, text: '', attachment })
}
