import { ImCode } from '#common/im/codes.ts'
import { MemberRole, TeamNoticeType } from '#common/im/records.ts'
import { isDiscussionGroup } from '#common/im/teams.ts'
import { refusals } from '#common/refusals.ts'
import { benefitOf } from '#common/vip.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { hasVip } from '#server/people/standing.ts'
import { changeMembers } from './members.ts'
import { writeNotice } from './records.ts'
import { requireRight } from './rights.ts'

/** Ignores accounts that have the role already, so the same request may arrive twice. */
export async function changeManagers(tx: Tx, account: string, teamId: string, accountIds: readonly string[], appoint: boolean): Promise<void> {
  const team = await requireRight(tx, teamId, account, 'own')
  if (isDiscussionGroup({ serverExtension: team.extension })) refuse(['讨论组没有管理员', 'Discussion groups have no managers'], ImCode.noTeamRight)
  const members = await tx.selectFrom('teamMembers').select(['accountId', 'role']).where('teamId', '=', teamId).execute()
  const chosen = members.filter(member => accountIds.includes(member.accountId))
  if (chosen.length === 0) refuse(refusals.notMember, ImCode.notMember)
  const changing = chosen.filter(member => member.role === (appoint ? MemberRole.normal : MemberRole.manager)).map(member => member.accountId)
  if (changing.length === 0) return
  if (appoint) await refuseTooManyManagers(tx, account, members.filter(member => member.role === MemberRole.manager).length + changing.length)
  await changeMembers(tx, teamId, changing, { role: appoint ? MemberRole.manager : MemberRole.normal })
  await writeNotice(tx, teamId, account, { type: appoint ? TeamNoticeType.managerAdded : TeamNoticeType.managerRemoved, targetIds: changing })
}

/** Refuses too many managers. If the text of the refusal contains "VIP", the app offers a membership. */
async function refuseTooManyManagers(tx: Tx, owner: string, wanted: number): Promise<void> {
  const isVip = await hasVip(tx, owner, tx.now)
  const most = benefitOf('managers', isVip)
  if (wanted <= most) return
  if (isVip) refuse([`最多只能设置${most}个管理员`, `The number of managers cannot exceed ${most}`], ImCode.noTeamRight)
  refuse([`非VIP群主最多只能设置${most}名管理员`, `Without VIP, the owner can appoint ${most} manager`], ImCode.noTeamRight)
}
