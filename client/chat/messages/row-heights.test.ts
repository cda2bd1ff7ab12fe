import { expect, test } from 'vitest'
import type { Message } from '#im/sdk/types.ts'
import { RowHeights } from './row-heights.ts'

const rows = (count: number) => Array.from({ length: count }, (_, index) => ({ messageClientId: String(index) }) as Message)

test('positions of messages count from the bottom, so loading older messages does not change them', () => {
  const heights = new RowHeights()
  const messages = rows(5)
  for (const [index, height] of [10, 20, 30, 40, 50].entries()) heights.set(messages, index, height)
  expect([0, 1, 4, 5].map(index => heights.positionOf(messages, index))).toEqual([0, 10, 100, 150])
  expect(
    [
      [0, 10],
      [10, 31],
      [29, 60],
      [149, 400],
      [900, 999],
    ].map(([from = 0, to = 0]) => heights.between(messages, from, to)),
  ).toEqual([
    { first: 0, end: 1 },
    { first: 1, end: 3 },
    { first: 1, end: 3 },
    { first: 4, end: 5 },
    { first: 4, end: 5 },
  ])

  heights.set(messages, 1, 25)
  expect(heights.positionOf(messages, 4)).toBe(105)
  expect(heights.positionOf([...messages, ...rows(9).slice(5)], 4)).toBe(105)
  expect(heights.between([], 0, 100)).toEqual({ first: 0, end: 0 })
})
