import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['联系人', 'Contacts'],
  search: ['搜索', 'Search'],
  addFriend: ['添加好友', 'Add friend'],
  requests: ['验证消息', 'Verify Message'],
  teams: ['我的群聊', 'My Team'],
  broadcast: ['群发助手', 'Group send'],
  noFriends: ['暂无好友', 'No friends yet'],
  noFriendsHint: ['快去添加好友一起聊天吧', 'Add somebody and start chatting'],
  failed: ['好友列表加载失败', 'Could not load your friends'],
})
