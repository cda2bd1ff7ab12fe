import { checkForAppUpdate } from '#client/mine/updates/update-check.ts'
import { showUpdateDialog } from '#client/mine/updates/update-dialog.tsx'
import { log } from '#platform/log.ts'

/** Part of the start-up: true when it must stop here, because this build no longer works with the server. */
export async function runUpdateCheck(): Promise<boolean> {
  const offer = await checkForAppUpdate().catch(error => log(`[Update] 检查更新出错: ${error.message}`))
  if (offer) await showUpdateDialog(offer)
  return offer?.forced ?? false
}
