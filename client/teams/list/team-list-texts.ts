import { benefits } from '#common/vip.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['我的群聊', 'My Team'],
  add: ['创建或加入群聊', 'Create or join a group'],
  none: ['暂无群聊', 'No groups yet'],
  noneHint: ['点击右上角 + 创建或加入群聊', 'Tap + at the top right to create or join one'],
  failed: ['群聊列表加载失败', 'Could not load your groups'],
  full: [
    (count: number) => `非VIP用户最多有${benefits.teams.others}（包含加入的）群聊，当前已有${count}个`,
    count => `Without VIP you can be in ${benefits.teams.others} groups, those you joined included. You are in ${count}.`,
  ],

  menu: ['创建群聊', 'New group'],
  join: ['加入群组', 'Join Team'],
  joinDetail: ['通过群号或二维码加入', 'By its number or QR code'],
  create: ['创建高级群', 'create advanced team'],
  createDetail: ['功能更强大的群聊', 'With managers, rules and more'],
})
