import { expect, test, vi } from 'vitest'
import type { Vote } from '#common/votes.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { Message } from '#im/sdk/types.ts'
import { ask } from '#net/backend.ts'
import { timeOf } from './end-time.tsx'
import { hasEnded, Votes } from './votes.ts'

vi.mock('#net/backend.ts', () => ({ ask: vi.fn() }))

const vote = (fields: Partial<Vote>) =>
  ({ id: '1', version: 1, status: 1, totalVoters: 0, expireTime: '2999-01-01 00:00:00', options: [{ count: 4 }, { count: 0 }], ...fields }) as Vote
const answer = (fields: Partial<Vote>) => vi.mocked(ask).mockResolvedValueOnce({ code: 0, data: vote(fields) })
const told = (yxVote: object) => ({ serverExtension: JSON.stringify({ yxVote }) }) as Message

test('a late reply or event never replaces a newer version of a vote', async () => {
  const votes = new Votes(fakeIm())
  answer({ version: 5, totalVoters: 4 })
  await votes.load('1')
  answer({ version: 4, totalVoters: 3 })
  await votes.load('1')
  expect(votes.of('1')?.totalVoters).toBe(4)
  votes.readCounts(told({ id: '1', version: 7, totalVoters: 6, status: 2, counts: [4, 2] }))
  votes.readCounts(told({ id: '1', version: 6, totalVoters: 5, status: 1, counts: [4, 1] }))
  expect(votes.of('1')).toMatchObject({ version: 5, totalVoters: 6, status: 2, options: [{ count: 4 }, { count: 2 }] })
})

test('an account that has voted on another device cannot vote again, and sees its first vote', async () => {
  const votes = new Votes(fakeIm())
  vi.mocked(ask).mockResolvedValueOnce({ code: -1 })
  answer({ myOptionIds: ['2'] })
  expect([await votes.cast('1', ['1']), votes.busy.size]).toEqual(['投票失败', 0])
  await vi.waitFor(() => expect(votes.of('1')?.myOptionIds).toEqual(['2']))
})

test('a vote ends at its end time in China, even before the server has said so', () => {
  vi.setSystemTime('2026-03-07T04:00:00Z')
  const ends = ['2026-03-07 11:59:59', '2026-03-07 12:00:01'].map(expireTime => hasEnded(vote({ expireTime })))
  vi.useRealTimers()
  expect(ends).toEqual([true, false])
})

test.each([
  [{ month: 12, day: 31, hour: 8, minute: 5 }, '2026-12-31 08:05'],
  [{ month: 12, day: 30, hour: 8, minute: 5 }, '2027-12-30 08:05'],
  [{ month: 1, day: 2, hour: 0, minute: 0 }, '2027-01-02 00:00'],
])('a vote ends on the chosen day of this year, or of the next year if that day is past: %o', (chosen, expected) => {
  expect(timeOf(chosen, new Date(2026, 11, 31, 20))).toEqual(new Date(expected))
})
