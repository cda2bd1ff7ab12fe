import { reaction } from 'mobx'
import { log } from '#platform/log.ts'

/** The count of unread messages on the app's icon; browsers that have none get it into the title. */
export function showAppBadge(count: () => number): void {
  reaction(count, setBadgeCount, { fireImmediately: true })
  // Meanwhile a push message may have set another count than this page knows.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') setBadgeCount(count())
  })
}

function setBadgeCount(count: number): void {
  document.title = count > 0 ? `(${count < 100 ? count : '99+'}) Tovrel` : 'Tovrel'
  const shown = count > 0 ? navigator.setAppBadge?.(count) : navigator.clearAppBadge?.()
  shown?.catch(error => log(`[AppBadge] update error: ${error}`))
}
