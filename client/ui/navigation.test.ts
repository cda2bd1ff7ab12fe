import { beforeEach, expect, test, vi } from 'vitest'

/** Moves later than it is told to, as browsers do. */
class BrowserHistory {
  entries: unknown[] = [null]
  at = 0
  moved = () => {}
  get state() {
    return this.entries[this.at]
  }
  pushState(state: unknown) {
    this.entries = [...this.entries.slice(0, ++this.at), state]
  }
  replaceState(state: unknown) {
    this.entries[this.at] = state
  }
  go(steps: number) {
    setTimeout(() => {
      this.at += steps
      this.moved()
    })
  }
}

let browser: BrowserHistory
let navigation: typeof import('./navigation.tsx')
beforeEach(async () => {
  browser = new BrowserHistory()
  vi.stubGlobal('history', browser)
  vi.stubGlobal('window', { addEventListener: (_: string, listener: () => void) => (browser.moved = listener) })
  vi.resetModules()
  navigation = await import('./navigation.tsx')
})

const page = (name: string) => navigation.definePage(name, async () => ({ default: () => null }))
const settle = () => new Promise(resolve => setTimeout(resolve, 20))

test('what opens while something else closes stays open, and going back closes the top one alone', async () => {
  navigation.startWithPage(page('home'))
  void navigation.openPage(page('friend'))
  void navigation.openOverlay('sheet', null)
  navigation.closeToFirstPage()
  void navigation.openPage(page('chat'))
  const dialog = navigation.openOverlay('dialog', null)
  await settle()
  expect([browser.at, navigation.topPageName()]).toEqual([2, 'chat'])

  browser.go(-1)
  await dialog
  expect([browser.at, navigation.topPageName()]).toEqual([1, 'chat'])
  browser.go(-1)
  await settle()
  expect([browser.at, navigation.topPageName()]).toEqual([0, 'home'])
})
