import { observable } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Away } from './away.ts'
import type { LoginStatus } from './sdk/types.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('people hear of a connection that stays away, not of one that is back in a moment', () => {
  const service = observable({ status: 'connecting' as LoginStatus })
  const away = new Away(service)
  const after = (ms: number, status: LoginStatus) => {
    vi.advanceTimersByTime(ms)
    const { isNoticed } = away
    service.status = status
    return isNoticed
  }
  expect([after(900, 'logined'), after(5000, 'connecting'), after(1100, 'logined'), away.isNoticed]).toEqual([false, false, true, false])
})
