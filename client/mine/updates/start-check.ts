import { when } from 'mobx'
import { log } from '#platform/log.ts'
import { topPageName } from '#ui/navigation.tsx'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

/** A slow network holds up the start no longer than this: the offer then comes when it comes. */
const patience = 800

/** Part of the start-up: true when it must stop here, because this build no longer works with the server. */
export async function runUpdateCheck(): Promise<boolean> {
  const check = checkForAppUpdate().catch(error => {
    log(`[Update] 检查更新出错: ${error.message}`)
    return undefined
  })
  const slow = new Promise<'slow'>(resolve => setTimeout(resolve, patience, 'slow'))
  const offer = await Promise.race([check, slow])
  if (offer !== 'slow') return show(offer)
  void check.then(async late => {
    // The change from the launch screen to the first page closes every dialog.
    await when(() => topPageName() !== 'start')
    await show(late)
  })
  return false
}

async function show(offer: UpdateOffer | undefined): Promise<boolean> {
  if (offer) await showUpdateDialog(offer)
  return offer?.forced ?? false
}
