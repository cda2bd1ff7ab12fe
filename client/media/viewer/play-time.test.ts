import { expect, test } from 'vitest'
import { formatPlayTime } from './play-time.ts'

test.each([
  [187_999, '03:07'],
  [3_599_000, '59:59'],
  [3_605_000, '01:00:05'],
])('a video of %i ms shows the playing time %s', (milliseconds, text) => expect(formatPlayTime(milliseconds)).toBe(text))
