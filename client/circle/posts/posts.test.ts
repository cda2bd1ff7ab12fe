import { expect, test, vi } from 'vitest'
import type { CirclePost } from '#common/circle.ts'
import { ask } from '#net/backend.ts'
import { toggleMark } from './post-actions.ts'
import { postList } from './post-list.tsx'

vi.mock('#im/sdk/im.ts', async () => ({ im: (await import('#im/sdk/testing.ts')).fakeIm() }))
vi.mock('#net/backend.ts', async original => ({ ...(await original<object>()), ask: vi.fn() }))

test('older data of a post does not undo a like, but newer data does', async () => {
  let answer = { liked: false, likeCount: 2 }
  let meanwhile = async () => {}
  const list = postList(async () => {
    const post = { id: '1', author: { accountId: 'ben' }, ...answer } as CirclePost
    await meanwhile()
    return { list: [post] }
  })
  const refresh = async () => {
    await list.refresh()
    return list.items.flatMap(({ liked, likeCount }) => [liked, likeCount])
  }
  expect(await refresh()).toEqual([false, 2])

  let accept = () => {}
  vi.mocked(ask).mockReturnValue(new Promise(resolve => (accept = () => resolve({ code: 0 }))))
  const liking = toggleMark(list.items[0] as CirclePost, 'liked')
  expect(await refresh()).toEqual([true, 3])
  meanwhile = () => {
    accept()
    return liking
  }
  expect(await refresh()).toEqual([true, 3])
  answer = { liked: true, likeCount: 7 }
  meanwhile = async () => {}
  expect(await refresh()).toEqual([true, 7])
})
