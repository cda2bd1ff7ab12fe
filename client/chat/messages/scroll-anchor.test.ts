import { expect, test, vi } from 'vitest'
import type { Message } from '#im/sdk/types.ts'
import type { MessagePages } from './message-pages.ts'
import { ScrollAnchor } from './scroll-anchor.ts'

const rowHeight = 300
const viewHeight = 600

test('the list keeps its length when rows leave the view, so that the browser cuts off no scroll position', () => {
  const nothing = () => {}
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = nothing
      unobserve = nothing
    },
  )
  vi.stubGlobal('requestAnimationFrame', nothing)
  const messages = Array.from({ length: 40 }, (_, index) => ({ messageClientId: String(index) }) as Message)
  const pages = { list: { messages }, pending: [], stopFollowing: nothing, followLatest: true }
  const anchor = new ScrollAnchor(pages as unknown as MessagePages, nothing)
  const scroller = { scrollTop: 0, clientHeight: viewHeight, scrollTo: nothing } as unknown as HTMLElement
  anchor.attach(scroller)
  const render = () => {
    const { first, end } = anchor.renderedRows
    const detach = messages
      .slice(first, end)
      .map(({ messageClientId: row }) =>
        anchor.attachRow({ dataset: { row }, getBoundingClientRect: () => ({ height: rowHeight }) } as unknown as HTMLElement),
      )
    anchor.afterRender()
    for (const one of detach) one?.()
  }
  // Scrolls up to the oldest message, and back to the newest.
  for (const position of [...messages.map((_, index) => index * rowHeight), 0]) {
    scroller.scrollTop = -position
    anchor.onScroll()
    render()
  }
  const { first, end } = anchor.renderedRows
  expect(anchor.spaces()).toEqual({ above: (messages.length - end) * rowHeight, below: first * rowHeight })
})
