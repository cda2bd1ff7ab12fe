import { ImCode } from '#common/im/codes.ts'
import { MemberRole } from '#common/im/records.ts'
import { isDiscussionGroup } from '#common/im/teams.ts'
import { refusals } from '#common/refusals.ts'
import type { Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import type { TeamMemberRow, TeamRow } from '#server/people/membership.ts'
import { findMember, refuseBanned } from '#server/people/membership.ts'

/** `manage` is about joining, rights and the extension; `own` about roles, muting everybody and the end of the team. */
type Right = 'invite' | 'editInfo' | 'manage' | 'own'

function may(right: Right, team: TeamRow, role: MemberRole): boolean {
  if (role === MemberRole.owner) return true
  if (right === 'own') return false
  if (role === MemberRole.manager) return true
  if (right === 'manage') return false
  return team[right === 'invite' ? 'inviteMode' : 'updateInfoMode'] === 1 || isDiscussionGroup({ serverExtension: team.extension })
}

export function mayKick(role: MemberRole, other: MemberRole): boolean {
  return role === MemberRole.owner || (role === MemberRole.manager && other === MemberRole.normal)
}

export async function requireTeam(db: Reader, teamId: string): Promise<TeamRow> {
  const team = await db.selectFrom('teams').selectAll().where('id', '=', teamId).executeTakeFirst()
  return team && !team.dismissedAt ? team : refuse(['群组已解散', 'Team have Dismissed'], ImCode.teamDismissed)
}

export async function requireMember(db: Reader, teamId: string, account: string): Promise<{ team: TeamRow; member: TeamMemberRow }> {
  const team = await requireTeam(db, teamId)
  return { team, member: (await findMember(db, teamId, account)) ?? refuse(refusals.notMember, ImCode.notMember) }
}

export async function requireRight(db: Reader, teamId: string, account: string, right: Right): Promise<TeamRow> {
  const { team, member } = await requireMember(db, teamId, account)
  await refuseBanned(db, teamId)
  return may(right, team, member.role) ? team : refuse(refusals.noRight, ImCode.noTeamRight)
}
