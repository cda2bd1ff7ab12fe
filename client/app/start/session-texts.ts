import { texts } from '#ui/language.ts'

export const t = texts({
  signedOut: ['已退出', 'Signed out'],
  otherDevice: ['账号已在别的设备登录，请重新登录', 'Your account was signed in on another device. Please sign in again.'],
  cancelled: ['注销申请已提交', 'Your account will be deleted in a week. Sign in again to keep it.'],
  sessionEnded: ['登录状态已过期，请重新登录', 'Your session has ended. Please sign in again.'],
})
