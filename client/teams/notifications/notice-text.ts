import { type Team, type TeamNoticeAttachment, TeamNoticeType } from '#common/im/records.ts'
import { isDiscussionGroup } from '#common/im/teams.ts'
import { readJsonRecord, readList, readRecord, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { friendAddingText } from './friend-adding.ts'

/** Names shown in one notice. Further people are only counted, as in "and 5 others". */
const namesShown = 10

const t = texts({
  you: ['你', 'you'],
  andOthers: [(some: string, all: number) => `${some}等${all}人`, (some, all) => `${some} and ${all - namesShown} others`],
  invited: [(by: string, who: string) => `${by} 邀请 ${who}加入群组`, (by, who) => `${by} had invited ${who} to join the team`],
  invitedToGroup: [(by: string, who: string) => `${by}邀请${who}加入讨论组`, (by, who) => `${by} invited ${who} join discuss team`],
  kicked: [(who: string) => `${who}已被移出群`, who => `${who} have been removed from team`],
  kickedFromGroup: [(who: string) => `${who}已被移出讨论组`, who => `${who} have been removed from discuss team`],
  left: [(by: string) => `${by} 退出了群聊`, by => `${by} had exited team`],
  leftGroup: [(by: string) => `${by}离开了讨论组`, by => `${by}have left discuss team`],
  dismissed: [(by: string) => `${by}解散了群`, by => `${by}dismissed team`],
  passed: [(who: string) => `管理员通过用户${who}的入群申请`, who => `Manager accepted ${who} team apply`],
  ownerChanged: [(by: string, who: string) => `${by}将群转移给${who}`, (by, who) => `${by} transfer owner to ${who}`],
  managerAdded: [(who: string) => `${who}被任命为管理员`, who => `${who} set as manager`],
  managerRemoved: [(who: string) => `${who}被撤销管理员身份`, who => `${who}remove from managers`],
  accepted: [(by: string, who: string) => `${by}接受了${who}的入群邀请`, (by, who) => `${by} accept ${who}'s invite and join`],
  muted: [(who: string) => `${who}被管理员禁言`, who => `${who} mute by manager`],
  unmuted: [(who: string) => `${who}被管理员解除禁言`, who => `${who} un mute by manager`],

  named: [(by: string, name: string) => `${by} 更新群名称为"${name}"`, (by, name) => `${by} had updated team name:"${name}"`],
  introduced: [(by: string) => `${by} 更新了群介绍`, by => `${by} had updated team introduction`],
  announced: [(text: string) => `群公告变更为${text}`, text => `team announcement update as ${text}`],
  joinByApplication: [(by: string) => `${by}开启了入群审核`, by => `${by} enabled group join approval`],
  joinByNobody: ['群身份验证权限更新为不容许任何人申请加入', 'update as disallow anyone join'],
  joinFreely: [(by: string) => `${by}关闭了入群审核`, by => `${by} disabled group join approval`],
  pictured: [(by: string) => `${by} 更新了群头像`, by => `${by} had updated team avatar`],
  inviteRight: [
    (by: string, who: string) => `${by} 更新了群权限"邀请他人权限"为"${who}"`,
    (by, who) => `${by} had updated team invite permission:"${who}"`,
  ],
  infoRight: [
    (by: string, who: string) => `${by} 更新了群权限"群资料修改权限"为"${who}"`,
    (by, who) => `${by} had updated team resource permission: "${who}"`,
  ],
  everybody: ['所有人', 'all'],
  managers: ['群主和管理员', 'Owner and managers'],
  invitationsAsk: [(by: string) => `${by}开启了入群邀请需要同意`, by => `${by} enabled invitation approval for joining the group`],
  invitationsJoin: [(by: string) => `${by}关闭了入群邀请需要同意`, by => `${by} disabled invitation approval for joining the group`],
  extensionRight: [(mode: string) => `群扩展字段修改权限被更新为${mode}`, mode => `team extension update permission as ${mode}`],
  allMuted: ['群禁言已开启', 'mute all'],
  allUnmuted: ['群禁言已关闭', 'cancel all mute'],
  expanded: [(by: string, limit: number) => `${by} 将群扩容至 ${limit} 人`, (by, limit) => `${by} made room for ${limit} people`],
  mentionAll: ['@所有人权限更新为所有人', '@All privilege update to all'],
  mentionByManagers: ['@所有人权限更新为群主和管理员', '@All privilege update to owner and manager'],
  banned: ['此群违规被封禁', 'This group has been banned'],
  reopened: ['此群已解除封禁', 'This group is open again'],
  extension: [(text: string) => `扩展字段被更新为${text}`, text => `team extension update as ${text}`],
  unknown: ['未知通知', 'Unknown Notification'],
})

interface Notice {
  senderId: string
  attachment?: unknown
}

interface NoticeContext {
  self: string
  /** If the team is not known, the text calls it a discussion group. */
  team: Pick<Team, 'serverExtension'> | undefined
  /** The name in the team. */
  nameOf(accountId: string): string
  /** The name outside of the team. Invited people have no name in it yet. */
  outsideNameOf(accountId: string): string
}

/** Describes a change in a team, in one sentence; "" if the chat does not show it. */
export function teamNoticeText({ senderId, attachment }: Notice, { self, team, nameOf, outsideNameOf }: NoticeContext): string {
  const { type, targetIds, chatBanned, updatedTeamInfo } = readRecord(attachment) as Partial<TeamNoticeAttachment>
  const named = (accountIds: string[], name = nameOf) => {
    const isCrowd = accountIds.length > namesShown
    const first = isCrowd && accountIds.includes(self) ? [self, ...accountIds.filter(id => id !== self)] : accountIds
    const names = first
      .slice(0, namesShown)
      .map(id => (id === self ? t.you : name(id)))
      .join('、')
    return isCrowd ? t.andOthers(names, accountIds.length) : names
  }
  const by = named([senderId])
  const targets = readList(targetIds, id => readText(id))
  const who = named(targets)
  const isGroup = !team || isDiscussionGroup(team)
  switch (type) {
    case TeamNoticeType.invite: {
      const others = targets.filter(id => id !== senderId)
      return (isGroup ? t.invitedToGroup : t.invited)(by, named(others, outsideNameOf))
    }
    case TeamNoticeType.kick:
      return (isGroup ? t.kickedFromGroup : t.kicked)(who)
    case TeamNoticeType.leave:
      return (isGroup ? t.leftGroup : t.left)(by)
    case TeamNoticeType.update:
      return updateText(by, readRecord(updatedTeamInfo))
    case TeamNoticeType.dismiss:
      return t.dismissed(by)
    case TeamNoticeType.applicationPassed:
      return t.passed(who)
    case TeamNoticeType.ownerChanged:
      // Shows no notice in discussion groups: they have no managers, so a new owner changes nothing for the members.
      return team && isDiscussionGroup(team) ? '' : t.ownerChanged(by, who)
    case TeamNoticeType.managerAdded:
      return t.managerAdded(who)
    case TeamNoticeType.managerRemoved:
      return t.managerRemoved(who)
    case TeamNoticeType.invitationAccepted:
      return t.accepted(by, named(targets, outsideNameOf))
    case TeamNoticeType.memberMuted:
      return (chatBanned ? t.muted : t.unmuted)(who)
    default:
      return t.unknown
  }
}

const isSet = (value: unknown): boolean => value !== undefined && value !== null && value !== -1

/** Describes a changed setting of the team. If several have changed, mentions only the one that is checked first. */
function updateText(by: string, team: Partial<Team>): string {
  const { name, intro, announcement, joinMode, serverExtension, avatar, inviteMode, updateInfoMode, agreeMode } = team
  const { updateExtensionMode, chatBannedMode, memberLimit, isTeamEffective, ban } = team
  const whoMay = (mode: unknown) => (mode === 1 ? t.everybody : t.managers)
  if (ban) return t.banned
  if (isTeamEffective) return t.reopened
  if (isSet(name)) return t.named(by, readText(name))
  if (isSet(intro)) return t.introduced(by)
  if (isSet(announcement)) return t.announced(readText(announcement))
  if (joinMode === 1) return t.joinByApplication(by)
  if (joinMode === 2) return t.joinByNobody
  if (joinMode === 0) return t.joinFreely(by)
  if (serverExtension) return friendAddingText(team) ?? extensionText(readText(serverExtension))
  if (avatar) return t.pictured(by)
  if (isSet(inviteMode)) return t.inviteRight(by, whoMay(inviteMode))
  if (isSet(updateInfoMode)) return t.infoRight(by, whoMay(updateInfoMode))
  if (isSet(agreeMode)) return (agreeMode === 0 ? t.invitationsAsk : t.invitationsJoin)(by)
  if (isSet(updateExtensionMode)) return t.extensionRight(updateExtensionMode === 1 ? 'updateExtensionModeAll' : 'updateExtensionModeManager')
  if (isSet(chatBannedMode)) return chatBannedMode === 0 ? t.allUnmuted : t.allMuted
  if (memberLimit) return t.expanded(by, memberLimit)
  return t.unknown
}

/** Describes a change of the settings in `serverExtension`. Older apps write `lastOpt` and `yxAllowAt` instead of `lastOption` and `aitPrivilege`. */
function extensionText(text: string): string {
  const { lastOption, lastOpt, aitPrivilege, yxAllowAt } = readJsonRecord(text)
  if (lastOption === 'aitPrivilege' || lastOpt === 'yxAllowAt') return (aitPrivilege ?? yxAllowAt) === 'all' ? t.mentionAll : t.mentionByManagers
  return t.extension(text)
}
