import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { day } from '#common/durations.ts'
import { onNewDay } from './new-day.ts'

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2027-01-01T23:58:00+08:00') }))
afterEach(() => void vi.useRealTimers())

test('onNewDay calls once after midnight in China, even if the phone was asleep', () => {
  const begun = vi.fn()
  const end = onNewDay(begun)
  vi.advanceTimersByTime(119_000)
  expect(begun).toHaveBeenCalledTimes(0)
  vi.advanceTimersByTime(60_000)
  expect(begun).toHaveBeenCalledTimes(1)
  vi.setSystemTime(Date.parse('2027-01-03T08:00:00+08:00'))
  vi.advanceTimersByTime(60_000)
  expect(begun).toHaveBeenCalledTimes(2)
  end()
  vi.advanceTimersByTime(day)
  expect(begun).toHaveBeenCalledTimes(2)
})
