import { expect, test } from 'vitest'
import { phoneIn } from './accounts.ts'

test.each([
  ['138 0000 0001', '13800000001'],
  ['+86 138-0000-0001', '13800000001'],
  ['138000000012', '13800000001'],
  ['861', '861'],
])('phoneIn reads "%s"', (text, phone) => expect(phoneIn(text)).toBe(phone))
