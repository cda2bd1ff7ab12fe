import { ImCode } from '#common/im/codes.ts'
import { JoinActionStatus, JoinActionType, type Team, TeamNoticeType } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { findMember, memberIds } from '#server/people/membership.ts'
import type { TeamJoinActionRow } from './join-actions.ts'
import { addJoinAction, closeJoinActions, findJoinAction, isOpen } from './join-actions.ts'
import { addMembers, findInvitable, refuseIfFull } from './members.ts'
import { teamRecord } from './records.ts'
import { requireRight, requireTeam } from './rights.ts'

const { invite, invitationAccepted, applicationPassed } = TeamNoticeType
const { application, applicationRejected, invitation, invitationRejected } = JoinActionType
const { open, rejected } = JoinActionStatus

/** Ignores accounts that are members already. */
export async function inviteMembers(tx: Tx, account: string, teamId: string, accountIds: readonly string[], postscript: string): Promise<void> {
  const team = await requireRight(tx, teamId, account, 'invite')
  const members = await memberIds(tx, teamId)
  const invited = await findInvitable(
    tx,
    account,
    [...new Set(accountIds)].filter(id => !members.includes(id)),
  )
  if (invited.length === 0) return
  if (team.agreeMode === 1) return addMembers(tx, team, invited, { by: account, type: invite, targetIds: invited, inviterId: account })
  refuseIfFull(team, members.length, invited.length)
  for (const id of invited) await addJoinAction(tx, { teamId, type: invitation, status: open, joinerId: id, fromId: account, toId: id, postscript })
}

/** Joins the team, or sends an application to its managers. The team's settings decide which. */
export async function applyToJoin(tx: Tx, account: string, teamId: string, postscript: string): Promise<Team> {
  const team = await requireTeam(tx, teamId)
  if (await findMember(tx, teamId, account)) refuse(['已在群组', 'Team member already exist'], ImCode.alreadyMember)
  if (team.joinMode === 2) refuse(['该群不允许申请加入', 'People join this group by invitation only'], ImCode.noTeamRight)
  if (team.joinMode === 0) await addMembers(tx, team, [account], { by: account, type: applicationPassed, targetIds: [account] })
  else {
    refuseIfFull(team, (await memberIds(tx, teamId)).length, 1)
    await addJoinAction(tx, { teamId, type: application, status: open, joinerId: account, fromId: account, toId: '', postscript })
  }
  return teamRecord(tx, teamId, team.joinMode === 0)
}

export async function acceptInvitation(tx: Tx, account: string, serverId: string): Promise<void> {
  const { team, fromId } = await requireInvitation(tx, account, serverId)
  await addMembers(tx, team, [account], { by: account, type: invitationAccepted, targetIds: [fromId], inviterId: fromId })
}

export async function rejectInvitation(tx: Tx, account: string, serverId: string, postscript: string): Promise<void> {
  const { team, fromId } = await requireInvitation(tx, account, serverId)
  await closeJoinActions(tx, team.id, [account], rejected, invitation)
  const answer = { type: invitationRejected, status: rejected, joinerId: account, fromId: account, toId: fromId, postscript }
  await addJoinAction(tx, { teamId: team.id, ...answer })
}

export async function acceptApplication(tx: Tx, account: string, serverId: string): Promise<void> {
  const { team, joinerId } = await requireApplication(tx, account, serverId)
  await addMembers(tx, team, [joinerId], { by: account, type: applicationPassed, targetIds: [joinerId] })
}

export async function rejectApplication(tx: Tx, account: string, serverId: string, postscript: string): Promise<void> {
  const { team, joinerId } = await requireApplication(tx, account, serverId)
  await closeJoinActions(tx, team.id, [joinerId], rejected, application)
  const answer = { type: applicationRejected, status: rejected, joinerId, fromId: account, toId: joinerId, postscript }
  await addJoinAction(tx, { teamId: team.id, ...answer })
}

async function requireInvitation(tx: Tx, account: string, serverId: string) {
  const action = await findJoinAction(tx, serverId, invitation)
  return action?.toId === account ? requireOpen(tx, action) : refuseHandled()
}

async function requireApplication(tx: Tx, account: string, serverId: string) {
  const action = (await findJoinAction(tx, serverId, application)) ?? refuseHandled()
  await requireRight(tx, action.teamId, account, 'manage')
  return requireOpen(tx, action)
}

async function requireOpen(tx: Tx, action: TeamJoinActionRow) {
  const team = await requireTeam(tx, action.teamId)
  if (await findMember(tx, team.id, action.joinerId)) refuse(['已在群组', 'Team member already exist'], ImCode.alreadyMember)
  return isOpen(action, tx.now) ? { team, joinerId: action.joinerId, fromId: action.fromId } : refuseHandled()
}

const refuseHandled = () => refuse(['该验证消息已在其他端处理', 'Already done on other devices'], ImCode.joinActionHandled)
