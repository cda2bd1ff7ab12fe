import { pinyin } from 'pinyin-pro'
import { expect, test } from 'vitest'
import { groupContacts } from './contact-groups.ts'
import { spellWith } from './contact-list.ts'

test('contacts are grouped by the first letter of their pinyin, all others come last', () => {
  const names = ['李雷', '9527', '安安', 'bob', '曾小贤', '😀', '阿宝', 'Amy']
  const groups = groupContacts(
    names.map(name => ({ accountId: name, name })),
    spellWith(pinyin),
  )
  expect(groups.map(({ tag, contacts }) => [tag, ...contacts.map(contact => contact.name)])).toEqual([
    ['A', '阿宝', 'Amy', '安安'],
    ['B', 'bob'],
    ['L', '李雷'],
    ['Z', '曾小贤'],
    ['#', '9527', '😀'],
  ])
})
