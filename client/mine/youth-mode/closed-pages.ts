import { reaction } from 'mobx'
import { youthMode } from '#im/youth-mode.ts'
import { closePages, guardPages } from '#ui/navigation.tsx'

/** Pages that cannot be opened in youth mode, whatever leads there. Earlier orders and prizes stay accessible. */
export const closedPages: ReadonlySet<string> = new Set([
  ...['circle', 'post', 'topic', 'user-feed', 'footprints', 'circle-notices', 'composer', 'post-settings', 'post-team', 'post-friends'],
  ...['mall', 'product', 'checkout'],
  'lottery',
])

const isClosed = (name: string) => closedPages.has(name)

export function closePagesToYouth(): void {
  guardPages(name => !isClosed(name) || youthMode.allows())
  // Closes open pages when youth mode is turned on in another tab of the browser.
  reaction(
    () => youthMode.isOn,
    isOn => isOn && closePages(isClosed),
  )
}
