import { appVersion } from '#common/app-version.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

const forcedKey = 'forced_update'

/** What this build was told at an earlier start: it no longer works with the server. */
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

/** True when the start must end here. Only a build that was refused before waits for the answer. */
export async function isStillRefused(): Promise<boolean> {
  const known = knownForcedUpdate()
  if (!known) return false
  const offer = await check(known)
  if (offer?.forced) await showUpdateDialog(offer)
  else stored.remove(forcedKey)
  return offer?.forced ?? false
}

/** For all others, however slow the network is: they have started meanwhile. */
export async function offerUpdate(): Promise<void> {
  const offer = await check()
  if (!offer?.forced) return offer && showUpdateDialog(offer)
  // Whatever has begun by now ends with the page.
  stored.setJson(forcedKey, { ...offer, build: appVersion.code })
  location.reload()
}
