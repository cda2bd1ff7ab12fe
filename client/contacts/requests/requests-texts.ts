import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['验证消息', 'Verify Message'],
  clear: ['清空', 'Clear'],
  clearQuestion: ['清空所有验证消息？', 'Clear all requests?'],
  empty: ['暂无好友验证消息', 'No friend requests'],
  emptyHint: ['好友申请将在这里显示', 'Requests will appear here'],
  asksYou: ['好友申请', 'Friend apply'],
  addedYou: ['添加了你为好友', 'Added you as a friend'],
  youAreFriends: ['通过了好友申请', 'had accepted your apply'],
  refusedYou: ['拒绝了好友申请', 'had rejected your apply'],
  waiting: ['等待对方验证', 'Waiting for an answer'],
  accept: ['同意', 'Accept'],
  reject: ['拒绝', 'Reject'],
  accepted: ['已同意', 'Accepted'],
  rejected: ['已拒绝', 'Rejected'],
  expired: ['已过期', 'Expired'],
  notDone: ['操作没成功', 'That did not work'],
  handled: ['该验证消息已在其他端处理', 'Already done on other devices'],
  failed: ['操作失败:', 'Handle Fail:'],
  yesterday: ['昨天', 'Yesterday'],
  daysAgo: [(days: number) => `${days}天前`, days => `${days} days ago`],
})
