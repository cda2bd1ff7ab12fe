import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['人员选择', 'User Selector'],
  done: [(count: number) => `确定(${count})`, count => `Done(${count})`],
  placeholder: ['搜索昵称或账号', 'Search by name or account'],
  picked: ['已选择', 'Selected'],
  clear: ['清空', 'Clear'],
  remove: [(name: string) => `移除${name}`, name => `Remove ${name}`],
  full: ['选择人员已达上限', 'Selected too many users'],
  none: ['请选择联系人', 'No Member'],
  noMatch: ['未找到匹配的联系人', 'Nobody found'],
  noMatchHint: ['请尝试其他关键词', 'Try another word'],
  noFriends: ['暂无好友', 'No friends yet'],
  noFriendsHint: ['邀请好友一起聊天吧', 'Invite friends and start chatting'],
  noOthers: ['没有其他好友可选了', 'There is nobody else to choose'],
})
