import { runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import type { AiBot } from '#common/ai.ts'
import type { User } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { session } from '#im/session.ts'
import { AiUsers } from './ai-users.ts'
import { people } from './people.ts'

const user = (accountId: string, extension: object | string) =>
  ({ accountId, serverExtension: typeof extension === 'string' ? extension : JSON.stringify(extension) }) as User
const bot = (accid: string) => ({ accid, name: accid }) as AiBot

const listed = [
  user('ai-a', { aiChat: 1, pinDefault: 1, welcomeText: ['你好', 'Hello'] }),
  user('ai-b', { aiChat: '1', pinDefault: 1 }),
  user('ai-c', { aiChat: 1 }),
  user('ai-d', 'no JSON'),
  user('translation', {}),
]

/** `pages`: replies by page token. Requests with other tokens fail. */
function setUp(pages: Record<string, { bots: AiBot[]; hasMore: boolean; nextToken: string }> = {}) {
  const getUserAIBotList = ({ pageToken = '' }) => (pages[pageToken] ? { data: pages[pageToken] } : { code: -1 })
  const im = fakeIm({ answers: { getAIUserList: { data: listed }, getUserAIBotList } })
  return { aiUsers: new AiUsers(im), call: im.call, sync: () => im.tell('onDataSync', { type: 'main', state: 'completed' }) }
}

test('AI users are mentionable or pinned according to their profile, and can be unpinned', async () => {
  runInAction(() => (session.accountId = 'me'))
  const { aiUsers, call } = setUp()
  aiUsers.start()
  await vi.waitFor(() => expect(aiUsers.users).toHaveLength(5))
  const ids = (users: readonly User[]) => users.map(({ accountId }) => accountId)
  expect([ids(aiUsers.mentionable), ids(aiUsers.pinned), aiUsers.translator?.accountId]).toEqual([['ai-a', 'ai-c'], ['ai-a', 'ai-b'], 'translation'])
  expect(aiUsers.welcomeOf('ai-a.1f')).toEqual(['你好', 'Hello'])

  people.keep([user('me', { unpinAIUsers: ['ai-b'] })])
  expect(ids(aiUsers.pinned)).toEqual(['ai-a'])
  await aiUsers.setPinned('ai-a.1f', false)
  expect(call).toHaveBeenLastCalledWith('updateSelfUserProfile', { serverExtension: '{"unpinAIUsers":["ai-b","ai-a"]}' })
})

test('conversations with AI users load page by page, and stay as they were when a page fails', async () => {
  const pages = {
    '': { bots: [bot('ai-a.1')], hasMore: true, nextToken: 'x' },
    x: { bots: [bot('ai-a.2')], hasMore: true, nextToken: '' },
  }
  const { aiUsers, sync } = setUp(pages)
  aiUsers.start()
  await vi.waitFor(() => expect([...aiUsers.bots.keys()]).toEqual(['ai-a.1', 'ai-a.2']))
  Object.assign(pages, { '': { bots: [], hasMore: true, nextToken: 'gone' } })
  sync()
  await new Promise(resolve => setTimeout(resolve, 10))
  expect(aiUsers.bots.size).toBe(2)
})
