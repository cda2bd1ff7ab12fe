import { appVersion } from '#common/app-version.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

const forcedKey = 'forced_update'

/** The forced update that the server has announced to this build at an earlier start, if any. */
function knownForcedUpdate(): UpdateOffer | undefined {
  const known = stored.json(forcedKey) as (UpdateOffer & { build: number }) | undefined
  return known?.build === appVersion.code ? known : undefined
}

function check(known?: UpdateOffer): Promise<UpdateOffer | undefined> {
  return checkForAppUpdate().catch(error => {
    log(`[Update] 检查更新出错: ${error.message}`)
    return known
  })
}

/**
 * True if the app must not start, because the server no longer supports this build. Waits for the server only if it has refused
 * this build before.
 */
export async function mustUpdateFirst(): Promise<boolean> {
  const known = knownForcedUpdate()
  if (!known) return false
  const offer = await check(known)
  if (offer?.forced) await showUpdateDialog(offer)
  else stored.remove(forcedKey)
  return offer?.forced ?? false
}

/** Checks for an update after the app has started, so that a slow network does not delay the start. */
export async function offerUpdate(): Promise<void> {
  const offer = await check()
  if (!offer?.forced) return offer && showUpdateDialog(offer)
  // Reloads the app to end everything that is running. The next start shows the update before anything else.
  stored.setJson(forcedKey, { ...offer, build: appVersion.code })
  location.reload()
}
