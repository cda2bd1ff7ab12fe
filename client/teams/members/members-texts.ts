import { texts } from '#ui/language.ts'

export const t = texts({
  members: ['群成员', 'Team member'],
  owner: ['群主', 'Owner'],
  manager: ['管理员', 'Admin'],

  remove: ['移除', 'Remove'],
  cancel: ['取消', 'cancel'],
  removeTitle: ['是否移除', 'Sure to remove'],
  removeText: ['移除后该成员将离开当前群聊', 'This member will leave this team after remove'],
  removeFailed: ['移除失败', 'Remove failed'],
  removed: ['已移除', 'Removed'],
  removeMembers: ['移除群成员', 'Remove members'],
  nobodyToRemove: ['没有可移除的成员', 'There is nobody to remove'],

  managers: ['群管理员', 'Managers'],
  noManagers: ['暂无群管理人员', 'No manager'],
  addManagers: ['添加管理员', 'Add Managers'],
  dismissText: ['移除后该成员将无管理权限', 'This Member will lost Manager Promise after remove'],
  dismissFailed: ['管理员移除失败', 'Remove failed'],
  appointFailed: ['设置管理员失败', 'Could not add managers'],
  vipForManagers: [
    '非VIP群主最多只能设置1名管理员，开通VIP会员后无数量限制',
    'Without VIP, the owner can appoint one manager. With VIP there can be more.',
  ],
  tooManyManagers: [(most: number) => `最多只能设置${most}个管理员`, most => `The number of managers cannot exceed ${most}`],
  oneManager: ['非VIP群主最多只能设置1名管理员，开通VIP后无限制', 'Without VIP, the owner can appoint one manager'],

  choose: ['人员选择', 'Select member'],
  confirm: [(count: number) => `确认(${count})`, count => `confirm(${count})`],
  chooseFirst: ['请选择成员', 'Select members'],

  mayNotInvite: ['您暂无操作权限', 'No operate permission'],
  inviteFailed: ['设置失败', 'Setting failed'],
  invited: ['已发出邀请，对方同意后加入', 'Invited: they join when they accept'],
})
