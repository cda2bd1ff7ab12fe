import { expect, test, vi } from 'vitest'
import { onNetworkBack } from './network.ts'

test('callbacks are called several times after the network returns, even if they were added a moment later', () => {
  vi.useFakeTimers()
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  onNetworkBack(() => {})
  let tries = 0
  const end = onNetworkBack(() => {
    tries++
    if (tries === 2) end()
  })
  page.dispatchEvent(new Event('online'))
  const late = vi.fn()
  vi.advanceTimersByTime(500)
  onNetworkBack(late)
  expect([tries, late.mock.calls.length]).toEqual([1, 0])
  vi.advanceTimersByTime(60_000)
  expect(tries).toBe(2)
  expect(late).toHaveBeenCalled()
})
