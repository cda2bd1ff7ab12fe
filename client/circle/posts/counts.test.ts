import { expect, test } from 'vitest'
import { formatCount, formatVideoLength } from './counts.ts'

test('counts are shortened to four characters and rounded down', () => {
  const counts = [-1, 0, 999, 1000, 1500, 9999, 10_000, 12_345, 99_999, 123_456]
  expect(counts.map(formatCount)).toEqual(['0', '0', '999', '1.0k', '1.5k', '9.9k', '1.0w', '1.2w', '9.9w', '12w'])
  expect([0, 75, 3600].map(formatVideoLength)).toEqual(['00:00', '01:15', '60:00'])
})
