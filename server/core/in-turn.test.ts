import { afterEach, expect, test, vi } from 'vitest'
import { inTurn } from './in-turn.ts'

afterEach(() => vi.useRealTimers())

test('what one account asks for at once is worked on one after another, and keeps nobody else waiting', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const begun: string[] = []
  const ask = inTurn(async ({ name }: { account: string; name: string }) => {
    begun.push(name)
    if (name === 'a1') throw new Error(name)
    if (name === 'a2') vi.advanceTimersByTime(100)
  })
  setImmediate(() => begun.push('a request that has just arrived'))
  const asked = ['a1', 'a2', 'a3', 'b1'].map(name => ask({ account: name.slice(0, 1), name }))
  const answers = await Promise.allSettled(asked)
  expect(begun).toEqual(['a1', 'b1', 'a2', 'a request that has just arrived', 'a3'])
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled', 'fulfilled'])
})
