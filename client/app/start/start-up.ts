import { keeper } from '#client/app/session/keeper.ts'
import { runUpdateCheck } from '#client/app/updates/start-check.ts'
import { im } from '#im/sdk/im.ts'
import { stored } from '#platform/storage.ts'
import { askConsent } from './consent-dialog.tsx'
import { watchSession } from './watch-session.ts'

/** Nothing that collects data starts before the consent. */
export async function startUp(): Promise<void> {
  if (!stored.flag('privacy_agreed')) {
    await askConsent()
    stored.setFlag('privacy_agreed', true)
  }
  if (await runUpdateCheck()) return
  await im.init()
  watchSession()
  await keeper.autoSignIn()
}
