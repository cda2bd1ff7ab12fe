import { expect, test, vi } from 'vitest'
import { whenIdle } from './idle.ts'

test.each([
  ['is never idle', (work: () => void, { timeout }: IdleRequestOptions) => setTimeout(work, timeout)],
  ['does not tell when it is idle', undefined],
])('background work happens step by step in a browser that %s', async (_, requestIdleCallback) => {
  if (requestIdleCallback) vi.stubGlobal('requestIdleCallback', requestIdleCallback)
  const steps: string[] = []
  const first = whenIdle().then(() => steps.push('first'))
  const second = whenIdle().then(() => steps.push('second'))
  expect(steps).toEqual([])
  await first
  expect(steps).toEqual(['first'])
  await second
  vi.unstubAllGlobals()
})
