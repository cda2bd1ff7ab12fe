import { appVersion } from '#common/app-version.ts'
import { ask, type BackendResult } from '#net/backend.ts'
import { readDeviceInfo } from '#platform/device.ts'
import { recentLog } from '#platform/log.ts'

/** Only the end of a longer log is sent, because the server accepts 64 kB. */
const mostCharacters = 60_000

export async function uploadLog(): Promise<BackendResult> {
  const { model, platformVersion } = await readDeviceInfo()
  return ask('POST /api/client-log/report', {
    appVersion: appVersion.name,
    osType: 'web',
    osVersion: platformVersion,
    deviceModel: model,
    networkType: navigator.connection?.effectiveType,
    logLevel: 'ERROR',
    scene: 'manual_upload',
    content: `用户主动上报\n${recentLog().slice(-mostCharacters)}`,
    clientTime: new Date().toString(),
  })
}
