import { ImCode } from '#common/im/codes.ts'
import { imTexts } from '#im/failure-text.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['验证消息', 'Verify Message'],
  clear: ['清空', 'Clear'],
  clearQuestion: ['清空这些验证消息？', 'Clear these requests?'],
  friends: ['好友', 'Friend'],
  noFriends: ['暂无好友验证消息', 'No friend requests'],
  noFriendsHint: ['好友申请将在这里显示', 'Requests will appear here'],
  teams: ['群', 'Team'],
  noTeams: ['暂无群验证消息', 'No team requests'],
  noTeamsHint: ['群邀请将在这里显示', 'Invitations to teams will appear here'],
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
  teamAsked: ['申请加入:', 'Apply to join:'],
  teamRefusedYou: ['拒绝了申请入群请求:', 'Reject your Apply join:'],
  teamInvitesYou: ['邀请你加入:', 'Invite you join:'],
  teamInvitationRefused: ['拒绝了入群邀请 :', 'Reject your Invitation for :'],
  teamDismissed: ['群组已解散', 'Team have Dismissed'],
  teamFull: ['群组人数达到上限', 'Team member limited.'],
  teamAlreadyIn: ['已在群组', 'Team member already exist'],
  teamNoRight: ['暂无权限', 'Have No Permission'],
  yesterday: ['昨天', 'Yesterday'],
  daysAgo: [(days: number) => `${days}天前`, days => `${days} days ago`],
})

export const notAnsweredText = (code: number): string => (code === ImCode.localFailure ? imTexts.noNetwork : `${t.failed}${code}`)
