import { expect, test, vi } from 'vitest'
import { posts } from '#client/circle/posts/posts.ts'
import type { CirclePost } from '#common/circle.ts'
import { ask } from '#net/backend.ts'
import { Footprints } from './footprints.ts'

vi.mock('#im/sdk/im.ts', async () => ({ im: (await import('#im/sdk/testing.ts')).fakeIm() }))
vi.mock('#net/backend.ts', async original => ({ ...(await original<object>()), ask: vi.fn() }))

test('a post that was marked as "not interested" earlier stays open when it is opened on purpose', async () => {
  const post = { id: '1', author: { accountId: 'ben' } } as CirclePost
  vi.mocked(ask).mockResolvedValue({ code: 0, data: { list: [post] } })
  const footprints = new Footprints()
  footprints.open('disliked')
  await vi.waitFor(() => expect(footprints.count('disliked')).toBe(1))
  expect(posts.timesUnwanted(post)).toBe(0)
})
