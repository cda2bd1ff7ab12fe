import type { DeviceReport } from '#common/accounts.ts'
import { appVersion } from '#common/app-version.ts'
import { readRecord, readText } from '#common/lenient.ts'
import { randomHex } from '#common/random-hex.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'

const installIdKey = 'app_device_uuid'

/** Stays the same until the browser's data for the app is cleared. */
function readOrCreateInstallId(): string {
  const kept = stored.text(installIdKey)
  if (kept) return kept
  const id = randomHex(16).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
  stored.setText(installIdKey, id)
  return id
}

let report: Promise<DeviceReport> | undefined

/** Asked for at the first sign-in, never before; the same for the whole run. */
export function collectDeviceReport(): Promise<DeviceReport> {
  report ??= collect()
  return report
}

async function collect(): Promise<DeviceReport> {
  const facts = await deviceFacts().catch(error => {
    log(`[DeviceInfoService] 采集失败: ${error}`)
    return {}
  })
  const fact = (name: string) => readText(readRecord(facts)[name])
  return {
    deviceId: readOrCreateInstallId(),
    deviceInfo: {
      phoneBrand: '',
      phoneDeviceId: '',
      phoneModel: fact('model'),
      osVersion: fact('platformVersion'),
      appVersion: appVersion.name,
      packageName: 'com.tovrelco.tovlink.web',
      cpuArch: fact('architecture'),
      emulator: false,
      rooted: false,
    },
  }
}

/** Only some browsers tell, and only over HTTPS. */
interface UserAgentData {
  getHighEntropyValues(hints: string[]): Promise<object>
}

async function deviceFacts(): Promise<object> {
  const { userAgentData, userAgent } = navigator as Navigator & { userAgentData?: UserAgentData }
  return userAgentData?.getHighEntropyValues(['model', 'platformVersion', 'architecture']) ?? readUserAgent(userAgent)
}

/** What stands in its first brackets: "iPhone; CPU iPhone OS 17_5 like Mac OS X" or "Linux; Android 12; M2102K1C Build/SKQ1". */
export function readUserAgent(userAgent: string): { model: string; platformVersion: string } {
  const device = /\((.*?)\)/.exec(userAgent)?.[1] ?? ''
  const version = /(?:Android|OS X|OS|NT) ([\d._]+)/.exec(device)?.[1] ?? ''
  const model = /^(iPhone|iPad|Macintosh)|([^;]+) Build\/|Android [\d.]+; ([^;]{2,})$/.exec(device)
  return { model: (model?.[1] ?? model?.[2] ?? model?.[3] ?? '').trim(), platformVersion: version.replaceAll('_', '.') }
}
