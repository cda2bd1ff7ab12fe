import { expect, test, vi } from 'vitest'

const browser = vi.hoisted(() => {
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
  const browser = new BrowserHistory()
  vi.stubGlobal('history', browser)
  vi.stubGlobal('window', {
    addEventListener(_: string, listener: () => void) {
      browser.moved = listener
    },
  })
  return browser
})

import { closeToFirstPage, definePage, openOverlay, openPage, startWithPage, topPageName } from './navigation.tsx'

const page = (name: string) => definePage(name, async () => ({ default: () => null }))
const settle = () => new Promise(resolve => setTimeout(resolve, 20))

test('what opens while something else closes stays open, and going back closes the top one alone', async () => {
  startWithPage(page('home'))
  void openPage(page('friend'))
  void openOverlay('sheet', null)
  closeToFirstPage()
  void openPage(page('chat'))
  const dialog = openOverlay('dialog', null)
  await settle()
  expect([browser.at, topPageName()]).toEqual([2, 'chat'])

  browser.go(-1)
  await dialog
  expect([browser.at, topPageName()]).toEqual([1, 'chat'])
  browser.go(-1)
  await settle()
  expect([browser.at, topPageName()]).toEqual([0, 'home'])
})
