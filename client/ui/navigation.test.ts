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
let app: typeof import('./navigation.tsx')
/** The app's code begins anew, on the history that the browser has kept. */
async function load() {
  vi.resetModules()
  app = await import('./navigation.tsx')
  app.startWithPage(page('start'))
}
const page = (name: string) => app.definePage<{ id?: string }>(name, async () => ({ default: () => null }))
const settle = () => new Promise(resolve => setTimeout(resolve, 20))
const state = () => [browser.at, app.topPageName()]

beforeEach(async () => {
  browser = new BrowserHistory()
  vi.stubGlobal('history', browser)
  vi.stubGlobal('window', {
    addEventListener(_: string, listener: () => void) {
      browser.moved = listener
    },
  })
  await load()
})

test('what opens while something else closes stays open, and going back closes the top one alone', async () => {
  void app.openPage(page('friend'), {})
  void app.openOverlay('sheet', null)
  app.closeToFirstPage()
  void app.openPage(page('chat'), {})
  const dialog = app.openOverlay('dialog', null)
  await settle()
  expect(state()).toEqual([2, 'chat'])

  browser.go(-1)
  await dialog
  expect(state()).toEqual([1, 'chat'])
  browser.go(-1)
  await settle()
  expect(state()).toEqual([0, 'start'])
})

test('a page that lies beneath others is returned to instead of opened a second time', async () => {
  const [chat, friend] = [page('chat'), page('friend')]
  void app.openPage(chat, { id: 'ben' })
  void app.openPage(friend, { id: 'ben' })
  void app.openOverlay('sheet', null)
  app.returnToPage(chat, { id: 'ben' })
  await settle()
  expect(state()).toEqual([1, 'chat'])

  void app.openOverlay('sheet', null)
  app.returnToPage(chat, { id: 'ben' })
  app.returnToPage(chat, { id: 'anna' })
  await settle()
  expect(state()).toEqual([3, 'chat'])
})

test('after a reload the same person finds what was open, as far as it can be opened again', async () => {
  const signIn = (owner: string) => {
    page('chat')
    page('friend')
    app.startWithPage(page('main'), { owner })
  }
  const leaveOpen = async () => {
    signIn('anna')
    void app.openPage(page('chat'), { id: 'ben' })
    void app.openPage(page('friend'), { id: 'ben' })
    const withCallback = { id: 'ben', onPick: () => {} }
    void app.openPage(page('chooser'), withCallback)
    await settle()
    await load()
  }
  await leaveOpen()
  signIn('anna')
  await settle()
  expect(state()).toEqual([2, 'friend'])
  browser.go(-1)
  await settle()
  expect(state()).toEqual([1, 'chat'])

  // They were open for a moment only, and may be what brought the app down.
  await load()
  signIn('anna')
  await settle()
  expect(state()).toEqual([0, 'main'])

  await leaveOpen()
  signIn('ben')
  await settle()
  expect(state()).toEqual([0, 'main'])
})
