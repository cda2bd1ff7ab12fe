import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['系统设置', 'Settings'],
  notifications: ['消息提醒', 'Notify'],
  report: ['举报', 'Report'],
  reportAbout: ['举报账号，查看我的举报', 'Report somebody, see your reports'],
  bans: ['账号治理', 'Banned today'],
  blacklist: ['黑名单管理', 'Black List'],
  stealth: ['指定好友隐身', 'Hide from friends'],
  stealthAbout: ['对指定好友隐身', 'They do not see you online'],
  stealthTakesVip: ['这是会员特权，开通会员后可用', 'This is part of VIP'],
  permissions: ['权限管理', 'Permissions'],
  language: ['语言设置', 'Language'],
  languages: ['简体中文 / English', '简体中文 / English'],
  about: ['关于Tovrel', 'About Tovrel'],
  signOut: ['退出该账号', 'Sign out'],
  signOutText: ['退出后要重新登录，确定退出吗？', 'You will have to sign in again. Sign out?'],
  leave: ['退出', 'Sign out'],
  save: ['保存', 'Save'],
})
