import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['选择', 'Select'],
  cancel: ['取消', 'Cancel'],
  several: ['多选', 'Multi-Select'],
  done: [(count: number) => `确定${count > 0 ? `(${count})` : ''}`, count => `Sure${count > 0 ? `(${count})` : ''}`],
  search: ['搜索', 'Search'],
  picked: ['已选', 'Selected'],
  remove: [(name: string) => `移除${name}`, name => `Remove ${name}`],
  full: [(most: number) => `最多只能选择${most}个会话`, most => `Can not select more than ${most} chats`],
  recentForwards: ['最近转发', 'Recent Forward'],
  chats: ['最近会话', 'Recent Chat'],
  friends: ['我的好友', 'Friends'],
  teams: ['我的群聊', 'Teams'],
  noChats: ['暂无最近会话', 'No recent chats'],
  noFriends: ['暂无好友', 'No friends yet'],
  noTeams: ['暂无群组', 'No groups yet'],
  noChatFound: ['未找到相关会话', 'No chat found'],
  noFriendFound: ['未找到相关好友', 'No friend found'],
  noTeamFound: ['未找到相关群组', 'No group found'],
})
