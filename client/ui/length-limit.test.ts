import { expect, test } from 'vitest'
import { truncateInput } from './length-limit.ts'

const family = '👨‍👩‍👧'
const five = { maxLength: 5 }

test.each([
  ['an emoji counts as one, and is never cut in two', `小熊${family.repeat(4)}`, '', '', five, `小熊${family.repeat(3)}`],
  ['what is written in the middle takes nothing from the end', '小熊abc', '日记', '小熊日记', five, '小熊a'],
  ['what was longer before can be made shorter', 'Tovrel友222', '', 'Tovrel友2222', five, 'Tovrel友222'],
  ['text that was too long cannot grow', 'Tovrel友22223', '', 'Tovrel友2222', five, 'Tovrel友2222'],
  ['the length of messages is counted in UTF-16 units', `小${family}`, '', '', { ...five, countsUtf16: true }, '小'],
])('%s', (_, written, rest, before, limit, kept) => expect(truncateInput(written, rest, before, limit)).toBe(kept))
