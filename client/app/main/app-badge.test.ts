import { observable, runInAction } from 'mobx'
import { afterEach, expect, test, vi } from 'vitest'
import { showAppBadge } from './app-badge.ts'

afterEach(() => vi.unstubAllGlobals())

test('the app icon shows the unread count, also after a push notification has changed it in the background', () => {
  let badge = 0
  const show = async (count = 0) => {
    badge = count
  }
  const page = Object.assign(new EventTarget(), { title: '', visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('navigator', { setAppBadge: show, clearAppBadge: () => show() })
  const unread = observable.box(0)
  showAppBadge(() => unread.get())

  runInAction(() => unread.set(120))
  expect([badge, page.title]).toEqual([120, '(99+) Tovrel'])
  runInAction(() => unread.set(0))
  badge = 3
  page.dispatchEvent(new Event('visibilitychange'))
  expect([badge, page.title]).toEqual([0, 'Tovrel'])
})
