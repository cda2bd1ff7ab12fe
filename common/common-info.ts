/** What the server tells everybody, signed in or not. */

export const agreementKinds = ['user', 'privacy', 'VIP', 'RECHARGE', 'LIANGHAO', 'AUTOTASKCARD'] as const
export type AgreementKind = (typeof agreementKinds)[number]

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
  /** The build is too old to work with this server. */
  forceUpdate: boolean
  updateMode: 'NONE' | 'STORE' | 'APK'
  versionName: string
  versionCode: number
  changelog: string
  updateMessage: string
  /** Addresses of the Android package; the web app takes its new build by itself. */
  downloadUrl: string
  updateUrl: string
  storeUrl: string
  apkMd5: string
  apkSize: number
}
