import { keeper } from '#client/app/session/keeper.ts'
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
  await im.init()
  watchSession()
  await keeper.autoSignIn()
}
