/** Public information of the server. The app can load it without being signed in. */

import type { SensitiveCategory, SensitiveRule } from './sensitive-words.ts'
import type { Text } from './text.ts'

export const agreementTitles = {
  user: ['用户协议', 'User Agreement'],
  privacy: ['隐私政策', 'Privacy Policy'],
  VIP: ['VIP服务协议', 'VIP Agreement'],
  RECHARGE: ['充值协议', 'Recharge Agreement'],
  LIANGHAO: ['靓号购买协议', 'Special Number Agreement'],
  AUTOTASKCARD: ['自动任务卡开通服务协议', 'Task Card Agreement'],
} as const satisfies Record<string, Text>
export type AgreementKind = keyof typeof agreementTitles

export interface Agreement {
  title: string
  version: string
  /** yyyy-MM-dd */
  updateTime: string
  /** HTML without scripts. */
  content: string
}

export interface AppUpdate {
  hasUpdate: boolean
  /** True: this build is too old for the server, and the app does not start until it is updated. */
  forceUpdate: boolean
  updateMode: 'NONE' | 'STORE' | 'APK'
  versionName: string
  versionCode: number
  changelog: string
  updateMessage: string
  /** Download addresses of the Android package. The web app updates itself. */
  downloadUrl: string
  updateUrl: string
  storeUrl: string
  apkMd5: string
  apkSize: number
}

/** Settings that the app loads when it starts. */
export interface AppConfig {
  oss: { platform: string; enabled: boolean; directUploadEnabled: boolean; serverUploadPaths: Record<string, string> }
  app: { name: string; version: string; buildNumber: string; updateUrl: string; updateMessage: string; forceUpdate: boolean }
  features: Record<string, boolean>
  contact: ContactInfo
  legal: Record<string, string>
  /** Words that call for a stricter check of the text. This app does not use them. */
  safetyPassSensitiveWords: string[]
  sensitiveWordCategoryTips: SensitiveCategory[]
}

export interface ContactInfo {
  email: string
  contactInfo: string
}

/** An error report from the app, written to the server's log. */
export interface ClientLog {
  appVersion?: string
  osType?: string
  osVersion?: string
  deviceModel?: string
  networkType?: string
  logLevel?: string
  scene?: string
  content: string
  clientTime?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/common/config'(): AppConfig
    'GET /api/common/app/check-update'(build: { versionCode: number; versionName?: string; platform?: string; channel?: string }): AppUpdate
    'GET /api/common/agreement/:kind'(): Agreement
    'GET /api/common/contact-config'(): ContactInfo
    'GET /api/common/sensitive-words'(): SensitiveRule[]
    'GET /api/common/nickname-keywords'(): string[]
    'POST /api/client-log/report'(log: ClientLog): void
  }
}
