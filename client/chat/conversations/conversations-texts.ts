import { texts } from '#ui/language.ts'

export const t = texts({
  search: ['搜索', 'Search'],
  more: ['更多', 'More'],
  addFriend: ['添加好友', 'add friends'],
  scan: ['扫一扫', '扫一扫'],
  joinTeam: ['加入群组', 'Join Team'],
  createTeam: ['创建高级群', 'create advanced team'],
  stick: ['置顶', 'Stick'],
  unstick: ['取消置顶', 'Cancel stick'],
  delete: ['删除', 'Delete'],
  failed: ['操作失败，请稍后重试', 'That did not work, please try again later'],
  safety: ['安全治理公告', 'Safety notice'],
  empty: ['暂无会话', 'No conversations yet'],
  addFirst: ['添加好友', 'Add friend'],
  emptyHint: ['点击右上角 + 开始聊天', 'Tap + at the top right to start chatting'],
  mentioned: ['[有人@我]', '[somebody @ me]'],
  draft: ['[草稿]', '[Draft]'],
  sending: ['发送中', 'Sending'],
  notSent: ['发送失败', 'Not sent'],
  muted: ['消息免打扰', 'Muted'],
  mutedUnread: ['消息免打扰，有未读消息', 'Muted, with unread messages'],
})
