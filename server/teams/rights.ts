import { ImCode } from '#common/im/codes.ts'
import { MemberRole } from '#common/im/records.ts'
import { hasTeamRight, type TeamRight } from '#common/im/teams.ts'
import { refusals } from '#common/refusals.ts'
import type { Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { requireMayWrite } from '#server/im/sending.ts'
import type { TeamMemberRow, TeamRow } from '#server/people/membership.ts'
import { findMember, refuseBanned } from '#server/people/membership.ts'

export async function requireTeam(db: Reader, teamId: string): Promise<TeamRow> {
  const team = await db.selectFrom('teams').selectAll().where('id', '=', teamId).executeTakeFirst()
  return team && !team.dismissedAt ? team : refuse(refusals.teamDismissed, ImCode.teamDismissed)
}

export async function requireMember(db: Reader, teamId: string, account: string): Promise<{ team: TeamRow; member: TeamMemberRow }> {
  const team = await requireTeam(db, teamId)
  return { team, member: (await findMember(db, teamId, account)) ?? refuse(refusals.notMember, ImCode.notMember) }
}

export async function requireRight(db: Reader, teamId: string, account: string, right: TeamRight): Promise<TeamRow> {
  const { team, member } = await requireMember(db, teamId, account)
  await refuseBanned(db, teamId)
  // The chat shows every change of the name, so a muted member must not change it.
  if (right === 'editInfo' && member.role === MemberRole.normal) await requireMayWrite(db, teamId, account)
  return hasTeamRight(right, { ...team, serverExtension: team.extension }, member.role) ? team : refuse(refusals.noRight, ImCode.noTeamRight)
}
