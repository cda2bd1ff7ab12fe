import { z } from 'zod'
import { appVersion } from '#common/app-version.ts'
import { agreementKinds } from '#common/common-info.ts'
import { type UploadScene, uploadScenes } from '#common/files.ts'
import type { Routes } from '#server/core/routes.ts'
import { words } from './banned-words.ts'
import { info, readAgreement, updateFor } from './content.ts'

const scenes = Object.keys(uploadScenes) as UploadScene[]

export function commonInfoRoutes({ open }: Routes): void {
  open.get('/api/common/config', {}, async () => {
    const { forceUpdate, changelog } = updateFor(appVersion.code)
    return {
      oss: {
        platform: 'eos',
        enabled: true,
        directUploadEnabled: false,
        serverUploadPaths: Object.fromEntries(scenes.map(scene => [scene, `/api/upload/oss/${scene}`])),
      },
      app: {
        name: 'Tovrel',
        version: appVersion.name,
        buildNumber: String(appVersion.code),
        updateUrl: info.release.downloadUrl,
        updateMessage: changelog,
        forceUpdate,
      },
      features: {},
      contact: info.contact,
      legal: info.legal,
      safetyPassSensitiveWords: words.closelyChecked,
      sensitiveWordCategoryTips: words.categories,
    }
  })
  open.get('/api/common/app/check-update', { query: z.object({ versionCode: z.coerce.number() }) }, async ({ query }) => updateFor(query.versionCode))
  for (const kind of agreementKinds) open.get(`/api/common/agreement/${kind}`, {}, async () => readAgreement(kind))
  open.get('/api/common/contact-config', {}, async () => info.contact)
  open.get('/api/common/sensitive-words', {}, async () => words.lexicon)
  open.get('/api/common/nickname-keywords', {}, async () => words.nicknames)

  open.post('/api/client-log/report', { body: ClientLog }, async ({ app, body, address }) => {
    app.limits.take(`client log from ${address}`, 10, 3600_000)
    app.log.warn({ clientLog: body }, 'reported by the app')
  })
}

const short = z.string().max(200).default('')
const ClientLog = z.object({
  appVersion: short,
  osType: short,
  osVersion: short,
  deviceModel: short,
  networkType: short,
  logLevel: short,
  scene: short,
  content: z.string().max(64 * 1024, '日志太长'),
  clientTime: short,
})
