import { when } from 'mobx'
import { appVersion } from '#common/app-version.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'
import { topPageName } from '#ui/navigation.tsx'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

const forcedKey = 'forced_update'

/** What this build was told at an earlier start: it no longer works with the server. */
function knownForcedUpdate(): UpdateOffer | undefined {
  const known = stored.json(forcedKey) as (UpdateOffer & { build: number }) | undefined
  return known?.build === appVersion.code ? known : undefined
}

/**
 * True when the start must end here. Only a build that was refused before waits for the answer:
 * all others start meanwhile, however slow the network is.
 */
export async function runUpdateCheck(): Promise<boolean> {
  const known = knownForcedUpdate()
  const check = checkForAppUpdate().catch(error => {
    log(`[Update] 检查更新出错: ${error.message}`)
    return known
  })
  if (!known) {
    void check.then(offer => offer && tell(offer))
    return false
  }
  const offer = await check
  if (offer?.forced) await showUpdateDialog(offer)
  else stored.remove(forcedKey)
  return offer?.forced ?? false
}

async function tell(offer: UpdateOffer): Promise<void> {
  if (offer.forced) {
    // Whatever has begun by now ends with the page.
    stored.setJson(forcedKey, { ...offer, build: appVersion.code })
    return location.reload()
  }
  // The change from the launch screen to the first page closes every dialog.
  await when(() => topPageName() !== 'start')
  await showUpdateDialog(offer)
}
