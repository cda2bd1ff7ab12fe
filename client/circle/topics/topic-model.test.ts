import { runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { posts } from '#client/circle/posts/posts.ts'
import type { CirclePost } from '#common/circle.ts'
import { people } from '#im/people/people.ts'
import { ask } from '#net/backend.ts'
import { TopicModel } from './topic-model.ts'

vi.mock('#im/sdk/im.ts', async () => ({ im: (await import('#im/sdk/testing.ts')).fakeIm() }))
vi.mock('#net/backend.ts', async original => ({ ...(await original<object>()), ask: vi.fn() }))

test('the button of a topic leads to the first post that is neither hidden nor by a blocked person, and disappears if there is none', async () => {
  const list = ['2', '1'].map(id => ({ id, author: { accountId: 'ben' }, createTime: `2026-03-0${id}` }) as CirclePost)
  vi.mocked(ask).mockResolvedValue({ code: 0, data: { list } })
  const model = new TopicModel('photo')
  await model.refresh()
  const seen = [model.target]
  for (const hide of [() => posts.setWanted({ id: '2' }, false), () => people.blocked.add('ben')]) {
    runInAction(hide)
    seen.push(model.target)
  }
  expect([seen, model.offersJump]).toEqual([['2', '1', undefined], false])
})
