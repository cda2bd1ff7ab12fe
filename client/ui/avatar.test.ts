import { expect, test } from 'vitest'
import { lettersOf } from './avatar.tsx'

test.each([
  ['周一鸣', '一鸣'],
  ['读书会（看公告）', '公告'],
  ['yuki_w_', 'iw'],
  ['小熊🐻', '熊🐻'],
  ['林👨‍👩‍👧', '林👨‍👩‍👧'],
  ['José', 'sé'],
  ['A', 'A'],
  [' …… ', '……'],
  ['', ''],
])('the avatar of "%s" shows "%s"', (name, letters) => expect(lettersOf(name)).toBe(letters))
