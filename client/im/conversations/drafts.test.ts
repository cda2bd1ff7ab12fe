import { reaction } from 'mobx'
import { expect, test } from 'vitest'
import { stored } from '#platform/storage.ts'
import { drafts } from './drafts.ts'

test('a draft is kept as it was written, outlives a restart, and the list hears of it', () => {
  const seen: string[] = []
  const stop = reaction(
    () => drafts.of('me|1|anna'),
    text => seen.push(text),
  )
  drafts.keep('me|1|anna', ' 周末 ')
  expect(stored.text('chat_draft_me|1|anna')).toBe(' 周末 ')
  drafts.keep('me|1|anna', '')
  expect(stored.text('chat_draft_me|1|anna')).toBeUndefined()
  stop()
  expect(seen).toEqual([' 周末 ', ''])
})
