import { runInAction } from 'mobx'
import { afterEach, expect, test, vi } from 'vitest'
import { posts } from '#client/circle/posts/posts.ts'
import type { CirclePost } from '#common/circle.ts'
import { im } from '#im/sdk/im.ts'
import type { fakeIm } from '#im/sdk/testing.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'
import { Feed } from './feed.ts'

vi.mock('#im/sdk/im.ts', async () => ({ im: (await import('#im/sdk/testing.ts')).fakeIm() }))
vi.mock('#net/backend.ts', async original => ({ ...(await original<object>()), ask: vi.fn() }))

const post = (id: string) => ({ id, author: { accountId: 'carl' }, liked: false }) as CirclePost
const answer = (...ids: string[]) => vi.mocked(ask).mockResolvedValue({ code: 0, data: { list: ids.map(post) } })
const seen = ({ list }: Feed) => list.items.map(({ id, liked }) => (liked ? `${id} liked` : id))

let end = () => {}
function start(account: string): Feed {
  session.clearAccount()
  end()
  session.setAccount(account)
  const feed = new Feed('friends')
  end = feed.start()
  return feed
}
afterEach(() => end())

test('a feed shows its stored posts to the same account only, and is loaded again after a reconnect', async () => {
  answer('3', '2', '1')
  const first = start('anna')
  await first.list.refresh()
  runInAction(() => {
    for (const shown of first.list.items) shown.liked = shown.id === '1'
  })
  posts.setDeleted(post('2'))

  vi.mocked(ask).mockResolvedValue({ code: -1, message: '网络连不上' })
  expect(seen(start('ben'))).toEqual([])
  const next = start('anna')
  await next.list.refresh()
  expect(seen(next)).toEqual(['3', '1 liked'])
  expect(next.list.refreshFailed).toBe(true)

  answer('4')
  ;(im as ReturnType<typeof fakeIm>).tell('onDataSync', { type: 'main', state: 'completed' })
  await vi.waitFor(() => expect(seen(next)).toEqual(['4']))
})

test('a feed says that there are new posts until they are loaded, and shows a post by the person at once', async () => {
  answer('1')
  const feed = start('anna')
  await feed.list.refresh()
  answer('2', '1')
  const found = [feed.hasNew]
  for (const act of [() => feed.lookForNew(), () => feed.list.refresh()]) {
    await act()
    found.push(feed.hasNew)
  }
  expect(found).toEqual([false, true, false])

  answer('3', '2', '1')
  await feed.lookForNew()
  // Post 3 is deleted before the list is loaded.
  answer('2', '1')
  await feed.list.refresh()
  expect(feed.hasNew).toBe(false)

  for (const visibility of ['SECRET', 'FRIENDS'] as const) posts.addPublished({ ...post(visibility), visibility })
  expect(seen(feed)).toEqual(['FRIENDS', '2', '1'])
})
