import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['搜索', 'Search'],
  placeholder: ['搜索', 'Search'],
  hint: ['搜索好友和群聊', 'Find friends and teams'],
  nobody: ['未找到相关结果', 'Nothing found'],
  friends: ['好友', 'Friend'],
  discussions: ['讨论组', 'Normal team'],
  teams: ['高级群', 'Advance Team'],
  account: [(account: string) => `账号：${account}`, account => `Account: ${account}`],
})
