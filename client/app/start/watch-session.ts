import MainPage from '#client/app/main/main-page.tsx'
import { keeper } from '#client/app/session/keeper.ts'
import type { KickReason } from '#common/accounts.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { log } from '#platform/log.ts'
import { definePage, startWithPage } from '#ui/navigation.tsx'
import { showAlertBar, showAppToast } from '#ui/toast.tsx'
import { t } from './session-texts.ts'

/** Comes with the start of the app, as nearly everybody sees it first. */
const mainPage = { name: 'main', View: MainPage, preload: async () => {} }

const signInPage = definePage('sign-in', () => import('#client/app/sign-in/sign-in-page.tsx'))

/** What shows when a session begins or ends, and everything that can end it from outside. */
export function watchSession(): void {
  const showMain = () => startWithPage(mainPage)
  keeper.pages = {
    showMain,
    showSignIn(after) {
      startWithPage(signInPage)
      if (after === 'signedOut' || after === 'cancelled') showAppToast(t[after])
      else if (after) showAlertBar(t[after])
    },
  }
  session.showFirstTab = showMain
  session.end = how => keeper.end(how)
  im.on('onKickedOffline', ({ reason }) => {
    log(`收到下线事件: reason=${reason}`)
    void keeper.end(reason in t ? (reason as KickReason) : 'sessionEnded')
  })
  im.on('onLoginRefused', () => void keeper.end('sessionEnded'))
  // Signing in or out in another tab holds for this one too.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === 'saved_account_id' && (newValue ?? '') !== session.accountId) location.reload()
  })
}
