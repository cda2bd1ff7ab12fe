import { readFileSync } from 'node:fs'
import { appVersion } from '#common/app-version.ts'
import { type Agreement, type AgreementKind, type AppUpdate, agreementTitles } from '#common/common-info.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'

interface Info {
  contact: { email: string; contactInfo: string }
  legal: Record<string, string>
  agreements: Record<AgreementKind, Pick<Agreement, 'version' | 'updateTime'>>
  /** Builds older than `oldestUsableCode` must update before they go on. */
  release: { oldestUsableCode: number; changelog: Text; downloadUrl: string; storeUrl: string }
}

const readContent = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')

export const info: Info = JSON.parse(readContent('./info.json'))

export function readAgreement(kind: AgreementKind, language: Language): Agreement {
  const title = inLanguage(agreementTitles[kind], language)
  return { title, ...info.agreements[kind], content: readContent(`./agreements/${language}/${kind}.html`) }
}

/** What a build with this number is told. */
export function updateFor(versionCode: number, language: Language, newest = appVersion, { release } = info): AppUpdate {
  const hasUpdate = versionCode < newest.code
  return {
    hasUpdate,
    forceUpdate: hasUpdate && versionCode < release.oldestUsableCode,
    updateMode: !hasUpdate ? 'NONE' : release.storeUrl ? 'STORE' : 'APK',
    versionName: newest.name,
    versionCode: newest.code,
    changelog: inLanguage(release.changelog, language),
    updateMessage: '',
    downloadUrl: release.downloadUrl,
    updateUrl: '',
    storeUrl: release.storeUrl,
    apkMd5: '',
    apkSize: 0,
  }
}
