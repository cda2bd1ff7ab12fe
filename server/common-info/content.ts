import { readFileSync } from 'node:fs'
import { appVersion } from '#common/app-version.ts'
import type { Agreement, AgreementKind, AppUpdate } from '#common/common-info.ts'

interface Info {
  contact: { email: string; contactInfo: string }
  legal: Record<string, string>
  agreements: Record<AgreementKind, Omit<Agreement, 'content'>>
  /** Builds older than `oldestUsableCode` must update before they go on. */
  release: { oldestUsableCode: number; changelog: string; downloadUrl: string; storeUrl: string }
}

const readContent = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')

export const info: Info = JSON.parse(readContent('./info.json'))

export function readAgreement(kind: AgreementKind): Agreement {
  return { ...info.agreements[kind], content: readContent(`./agreements/${kind}.html`) }
}

/** What a build with this number is told. */
export function updateFor(versionCode: number, newest = appVersion, { release } = info): AppUpdate {
  const hasUpdate = versionCode < newest.code
  return {
    hasUpdate,
    forceUpdate: hasUpdate && versionCode < release.oldestUsableCode,
    updateMode: !hasUpdate ? 'NONE' : release.storeUrl ? 'STORE' : 'APK',
    versionName: newest.name,
    versionCode: newest.code,
    changelog: release.changelog,
    updateMessage: '',
    downloadUrl: release.downloadUrl,
    updateUrl: '',
    storeUrl: release.storeUrl,
    apkMd5: '',
    apkSize: 0,
  }
}
