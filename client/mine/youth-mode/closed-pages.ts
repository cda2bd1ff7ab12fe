import { reaction } from 'mobx'
import { youthMode } from '#im/youth-mode.ts'
import { closePages, guardPages } from '#ui/navigation.tsx'

/** Whatever leads there: a row, a card in a chat, an advert. What was ordered or won before can still be looked after. */
export const closedPages: ReadonlySet<string> = new Set([
  ...['circle', 'post', 'topic', 'user-feed', 'footprints', 'circle-notices', 'composer', 'post-settings', 'post-team', 'post-friends'],
  ...['mall', 'product', 'checkout'],
  'lottery',
])

const isClosed = (name: string) => closedPages.has(name)

export function closePagesToYouth(): void {
  guardPages(name => !isClosed(name) || youthMode.allows())
  // It may be turned on in another tab.
  reaction(
    () => youthMode.isOn,
    isOn => isOn && closePages(isClosed),
  )
}
