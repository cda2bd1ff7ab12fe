import { beforeEach, expect, test } from 'vitest'
import type { Conversation } from '#common/im/records.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { session } from '#im/session.ts'
import { recentForwards, recordForwards } from './recent-forwards.ts'

const chats = ['a', 'b', 'c', 'd', 'e', 'f'].map(account => `me|1|${account}`)

beforeEach(() => {
  session.accountId = 'me'
  for (const conversationId of [...chats, 'me|2|t']) conversationList.rows.set(conversationId, { conversationId } as Conversation)
})

test('the last five receivers of forwarded messages are listed once each, without teams that the user has left', () => {
  const names = () =>
    recentForwards()
      .map(id => id.at(-1))
      .join('')
  recordForwards(['me|2|t', 'me|1|a'])
  recordForwards(['me|1|b'])
  recordForwards(['me|1|a'])
  expect(names()).toBe('abt')
  conversationList.rows.delete('me|2|t')
  recordForwards(chats.slice(2, 5))
  expect(names()).toBe('cdeab')
  recordForwards(['me|1|f'])
  expect(names()).toBe('fcdea')
  session.accountId = 'ben'
  expect(names()).toBe('')
})
