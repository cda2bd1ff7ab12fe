import { expect, test } from 'vitest'
import type { Mentions } from '#client/chat/rich-text/mentions.ts'
import { type FieldContent, followEdit, fromMessage, insertMention, outsideMentions, toMessage } from './mention-edits.ts'

/** "|" marks the cursor. */
const field = (marked: string, mentions: Mentions = {}): FieldContent => ({ text: marked.replace('|', ''), cursor: marked.indexOf('|'), mentions })
const shown = ({ text, cursor, mentions }: FieldContent) => {
  const named = Object.entries(mentions).flatMap(([account, { segments }]) =>
    segments.map(({ start, end }) => `${account}:${text.slice(start, end + 1)}`),
  )
  return [`${text.slice(0, cursor)}|${text.slice(cursor)}`, ...named.sort()]
}
const type = (old: FieldContent, marked: string) => {
  const { text, cursor } = field(marked)
  return followEdit(old.text, old.mentions, text, cursor)
}

const both = insertMention(insertMention(field('hi @|, ok'), 'ann', 'Ann'), 'bob', 'Bob')

test('a chosen name takes the place of the "@", and the text behind stays', () => {
  expect(shown(both)).toEqual(['hi @Ann @Bob |, ok', 'ann:@Ann ', 'bob:@Bob '])
  const again = insertMention({ ...both, cursor: 0 }, 'ann', 'Ann')
  expect(shown(again)).toEqual(['@Ann |hi @Ann @Bob , ok', 'ann:@Ann ', 'ann:@Ann ', 'bob:@Bob '])
})

test.each([
  ['typing before', 'oh hi| @Ann @Bob , ok', ['oh hi| @Ann @Bob , ok', 'ann:@Ann ', 'bob:@Bob ']],
  ['typing behind', 'hi @Ann @Bob , ok!|', ['hi @Ann @Bob , ok!|', 'ann:@Ann ', 'bob:@Bob ']],
  ['the same letter before a name', 'hi @|@Ann @Bob , ok', ['hi @|@Ann @Bob , ok', 'ann:@Ann ', 'bob:@Bob ']],
  ['typing inside', 'hi @Anxn| @Bob , ok', ['hi @Anxn| @Bob , ok', 'bob:@Bob ']],
  ['deleting the blank of a name', 'hi @Ann|@Bob , ok', ['hi |@Bob , ok', 'bob:@Bob ']],
  ['moving into a name', 'hi @A|nn @Bob , ok', ['hi @A|nn @Bob , ok', 'ann:@Ann ', 'bob:@Bob ']],
  ['deleting in a name', 'hi @Ann @Bo| , ok', ['hi @Ann |, ok', 'ann:@Ann ']],
  ['deleting across two names', 'hi @An|b , ok', ['hi |, ok']],
  ['deleting before', 'h| @Ann @Bob , ok', ['h| @Ann @Bob , ok', 'ann:@Ann ', 'bob:@Bob ']],
  ['writing over a name', 'hi @Ann x|, ok', ['hi @Ann x|, ok', 'ann:@Ann ']],
  ['writing over everything', 'new|', ['new|']],
])('%s', (_, typed, expected) => expect(shown(type(both, typed))).toEqual(expected))

test('deleting the blank behind the last name deletes the name', () => {
  expect(shown(type(insertMention(field('@|'), 'ait_all', '所有人'), '@所有人|'))).toEqual(['|'])
})

test('the cursor is never inside a name', () => {
  expect([3, 4, 7, 8, 9].map(cursor => outsideMentions(both.mentions, cursor))).toEqual([3, 8, 8, 8, 13])
})

test('a sent message has each mention at the position of its name', () => {
  const typed = insertMention(field('  😀@|'), 'ann', 'Ann👍')
  const message = toMessage(typed.text, typed.mentions)
  expect(message).toEqual({
    text: '[大笑]@Ann[赞] ',
    mentions: { ann: { text: '@Ann[赞] ', segments: [{ start: 4, end: 11, broken: false }] } },
  })
  expect(shown(fromMessage(message.text, message.mentions))).toEqual(['😀@Ann👍 |', 'ann:@Ann👍 '])
  expect(toMessage(' @Bob hello ', typed.mentions)).toEqual({ text: '@Bob hello', mentions: {} })
})
