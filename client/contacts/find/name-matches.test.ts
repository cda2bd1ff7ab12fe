import { pinyin } from 'pinyin-pro'
import { expect, test } from 'vitest'
import { spellWith } from '#client/contacts/list/contact-list.ts'
import { nameMatches } from './name-matches.ts'

test.each([
  ['周一鸣', '一鸣', true],
  ['周一鸣', 'ZYM', true],
  ['周一鸣', 'ym', true],
  ['周一鸣', 'yi ming', true],
  ['周一鸣', 'zhouy', true],
  ['周一鸣', 'hou', false],
  ['周一鸣', '明', false],
  ['Bob Li', 'ob l', true],
  ['曾小贤', 'zeng', true],
])('the name %s is found by the text %s: %s', (name, keyword, meant) => {
  expect(nameMatches(name, keyword, spellWith(pinyin))).toBe(meant)
})
