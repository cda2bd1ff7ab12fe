import type { Text } from './text.ts'

/** Error messages that are used in several places, some of them by both app and server. */
export const refusals = {
  signInFirst: ['请先登录', 'Please sign in first'],
  sessionEnded: ['登录状态已过期，请重新登录', 'Your session has ended. Please sign in again.'],
  serverFailed: ['服务器出错了', 'Something went wrong on the server'],
  noNetwork: ['当前网络不可用，请检查你的网络设置。', 'The current network is unavailable, please check your network settings.'],
  badRequest: ['参数错误', 'Parameter error'],
  accountDeleted: ['账号已注销', 'This account was deleted'],
  noAccount: ['用户不存在', 'User does not exist'],
  serviceAccount: ['这是系统的账号', 'This is an account of the service'],
  noTeam: ['群组不存在', 'This group does not exist'],
  teamDismissed: ['群组已解散', 'Team have Dismissed'],
  teamBanned: ['该群已被封禁', 'This group has been banned'],
  notMember: ['群成员不存在', 'Team member does not exist'],
  noRight: ['暂无权限', 'Have No Permission'],
  noOrder: ['订单不存在', 'There is no such order'],
  notPaidSo: ['这种支付方式暂时不可用', 'This way to pay is not available now'],
  appealDecided: ['这条申诉已经处理过了', 'There is no such appeal waiting'],
} as const satisfies Record<string, Text>
