import { readJsonRecord } from '../lenient.ts'
import { MemberRole, type Team } from './records.ts'

const discussionMark = 'im_ui_kit_group'

/** A discussion group has no managers: every member may invite others and edit the group. */
export function isDiscussionGroup({ serverExtension }: Pick<Team, 'serverExtension'>): boolean {
  return serverExtension === discussionMark || readJsonRecord(serverExtension)[discussionMark] === true
}

/**
 * `manage` covers joining, permissions, announcements and the settings in `serverExtension`. `own` covers roles, muting everybody
 * and dismissing the team.
 */
export type TeamRight = 'mentionAll' | 'invite' | 'editInfo' | 'manage' | 'own'

export function hasTeamRight(right: TeamRight, team: Pick<Team, 'inviteMode' | 'updateInfoMode' | 'serverExtension'>, role: MemberRole): boolean {
  if (role === MemberRole.owner) return true
  if (right === 'own') return false
  if (role === MemberRole.manager) return true
  if (right === 'manage') return false
  if (right === 'mentionAll') return readMemberRights(team.serverExtension).mentionAll
  return team[right === 'invite' ? 'inviteMode' : 'updateInfoMode'] === 1 || isDiscussionGroup(team)
}

export function mayKick(role: MemberRole, other: MemberRole): boolean {
  return (role === MemberRole.owner && other !== MemberRole.owner) || (role === MemberRole.manager && other === MemberRole.normal)
}

/** Reads what the team's settings allow all members to do. Older apps store the right to mention all as `yxAllowAt`. */
export function readMemberRights(serverExtension: string | undefined): { mentionAll: boolean; addFriends: boolean } {
  const { aitPrivilege, yxAllowAt, allowAddFriend } = readJsonRecord(serverExtension)
  return { mentionAll: (aitPrivilege ?? yxAllowAt) !== 'manager', addFriends: allowAddFriend !== false }
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'POST /api/team/create'(input: { name: string; memberAccountIds: string[] }): { teamId: string }
    'POST /api/team/manager/update'(input: { teamId: string; memberAccountIds: string[]; action: 'add' | 'remove' }): void
    /** Deletes the team's messages for all members. */
    'POST /api/message/clear-conversation'(input: { targetId: string; conversationType: 2 }): void
  }
}
