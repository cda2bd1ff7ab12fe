import type { DeviceReport } from '#common/accounts.ts'
import { appVersion } from '#common/app-version.ts'
import { randomHex } from '#common/random-hex.ts'
import { readDeviceInfo } from '#platform/device.ts'
import { stored } from '#platform/storage.ts'

const installIdKey = 'app_device_uuid'

/** The id stays the same until the browser's data for the app is cleared. */
function readOrCreateInstallId(): string {
  const kept = stored.text(installIdKey)
  if (kept) return kept
  const id = randomHex(16).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
  stored.setText(installIdKey, id)
  return id
}

let report: Promise<DeviceReport> | undefined

/** Describes the device for the server. The data is collected at the first sign-in, never before, and reused until the app is closed. */
export function collectDeviceReport(): Promise<DeviceReport> {
  report ??= collect()
  return report
}

async function collect(): Promise<DeviceReport> {
  const { model, platformVersion, architecture } = await readDeviceInfo()
  return {
    deviceId: readOrCreateInstallId(),
    deviceInfo: {
      phoneBrand: '',
      phoneDeviceId: '',
      phoneModel: model,
      osVersion: platformVersion,
      appVersion: appVersion.name,
      packageName: 'com.tovrelco.tovlink.web',
      cpuArch: architecture,
      emulator: false,
      rooted: false,
    },
  }
}
