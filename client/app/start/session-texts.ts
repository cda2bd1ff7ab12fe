import { texts } from '#ui/language.ts'

export const t = texts({
  signedOut: ['已退出', 'Signed out'],
  kickedOffline: ['账号已在别的设备登录，请重新登录', 'Your account was signed in on another device. Please sign in again.'],
  expired: ['登录状态已过期，请重新登录', 'Your session has ended. Please sign in again.'],
})
