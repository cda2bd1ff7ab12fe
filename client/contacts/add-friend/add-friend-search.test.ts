import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AddFriendSearch } from './add-friend-search.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('only the last typed text is searched for, and late responses to earlier ones are dropped', async () => {
  const answers: (() => void)[] = []
  const lookUp = vi.fn(
    (keyword: string) =>
      new Promise<{ code: number; data: { imAccountId: string } }>(resolve =>
        answers.push(() => resolve({ code: 0, data: { imAccountId: keyword } })),
      ),
  )
  const search = new AddFriendSearch(lookUp)
  search.type('a')
  search.type('ab ')
  await vi.advanceTimersByTimeAsync(500)
  search.type('abc')
  await vi.advanceTimersByTimeAsync(500)
  for (const answer of answers.toReversed()) answer()
  await vi.runAllTimersAsync()
  expect(lookUp.mock.calls.map(([keyword]) => keyword)).toEqual(['ab', 'abc'])
  expect(search.result).toEqual({ at: 'found', accountId: 'abc' })
  search.type('')
  expect(search.result.at).toBe('typing')
})
