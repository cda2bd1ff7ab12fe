import { expect, test } from 'vitest'
import { formatConversationTime } from './time.ts'

test.each([
  [new Date(2026, 2, 7, 0, 5), '00:05'],
  [new Date(2026, 1, 7, 23, 59), '02-07 23:59'],
  [new Date(2009, 2, 7, 9, 0), '09-03-07 09:00'],
])('%s is shown as %s', (time, text) => {
  expect(formatConversationTime(time.getTime(), new Date(2026, 2, 7, 12))).toBe(text)
})
