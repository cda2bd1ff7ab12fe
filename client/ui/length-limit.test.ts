import { expect, test } from 'vitest'
import { truncateInput } from './length-limit.ts'

const family = '👨‍👩‍👧'
const five = { maxLength: 5 }

test.each([
  ['an emoji counts as one, and is never cut in two', `小熊${family.repeat(4)}`, '', '', five, `小熊${family.repeat(3)}`],
  ['text that is inserted in the middle is shortened, and the text after it stays', '小熊abc', '日记', '小熊日记', five, '小熊a'],
  ['text that was too long can be shortened step by step', 'Tovrel友222', '', 'Tovrel友2222', five, 'Tovrel友222'],
  ['text that was too long cannot grow', 'Tovrel友22223', '', 'Tovrel友2222', five, 'Tovrel友2222'],
  ['the length of messages is counted in UTF-16 units', `小${family}`, '', '', { ...five, countsUtf16: true }, '小'],
])('%s', (_, written, rest, before, limit, kept) => expect(truncateInput(written, rest, before, limit)).toBe(kept))
