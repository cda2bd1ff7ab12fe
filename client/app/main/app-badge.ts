import { reaction } from 'mobx'
import { log } from '#platform/log.ts'

/** Shows the number of unread messages in the page's title and, if the browser can, on the app's icon. */
export function showAppBadge(count: () => number): void {
  reaction(count, setBadgeCount, { fireImmediately: true })
  // Corrects the number when the page becomes visible: a push notification may have changed it on the icon.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') setBadgeCount(count())
  })
}

function setBadgeCount(count: number): void {
  document.title = count > 0 ? `(${count < 100 ? count : '99+'}) Tovrel` : 'Tovrel'
  const shown = count > 0 ? navigator.setAppBadge?.(count) : navigator.clearAppBadge?.()
  shown?.catch(error => log(`[AppBadge] update error: ${error}`))
}
