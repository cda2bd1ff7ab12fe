import { expect, test, vi } from 'vitest'
import type { ListPage } from '#common/pages.ts'
import { PagedList } from './paged-list.tsx'

/** Creates a list. The test decides when a request succeeds or fails. */
function listWithAnswers() {
  const asked: { after: string | undefined; answer: (page: ListPage<string>) => void; fail: (error: Error) => void }[] = []
  const list = new PagedList<string>(after => new Promise((answer, fail) => asked.push({ after, answer, fail })))
  const latest = () => asked.at(-1) ?? expect.fail('nothing was asked')
  return { list, asked, latest }
}
const settled = () => vi.waitFor(() => {})

test('after a failure, the same page is requested again', async () => {
  const { list, asked, latest } = listWithAnswers()
  const first = list.more()
  await list.more()
  expect(asked).toHaveLength(1)
  latest().answer({ list: ['a'], next: 'b' })
  await first

  const second = list.more()
  latest().fail(new Error('网络连不上'))
  await second
  expect(list).toMatchObject({ state: 'failed', message: '网络连不上', items: ['a'], refreshFailed: false })

  const again = list.more()
  latest().answer({ list: ['b'] })
  await again
  await list.more()
  expect(asked.map(({ after }) => after)).toEqual([undefined, 'b', 'b'])
  expect(list).toMatchObject({ state: 'idle', items: ['a', 'b'] })
})

test('responses from before a refresh are ignored', async () => {
  const { list, asked, latest } = listWithAnswers()
  void list.refresh()
  const refreshed = list.refresh()
  latest().answer({ list: ['new'] })
  await refreshed
  asked[0]?.answer({ list: ['old'], next: 'older' })
  await settled()
  expect(list).toMatchObject({ items: ['new'], hasMore: false })
})

test('a failed refresh keeps the items and the cursor', async () => {
  const { list, latest } = listWithAnswers()
  const first = list.more()
  latest().answer({ list: ['a'], next: 'b' })
  await first
  const refreshed = list.refresh()
  latest().fail(new Error('请求被取消'))
  await refreshed
  expect(list).toMatchObject({ items: ['a'], refreshFailed: true })
  void list.more()
  expect(latest().after).toBe('b')
})

test('reloadAll loads as many items as before', async () => {
  const pages: Record<string, ListPage<string>> = { '': { list: ['a'], next: 'b' }, b: { list: ['b'], next: 'c' }, c: { list: ['c'] } }
  const list = new PagedList<string>(async (after = '') => pages[after] ?? expect.fail())
  await list.more()
  await list.more()
  pages.b = { list: ['B'], next: 'c' }
  await list.reloadAll()
  expect(list).toMatchObject({ items: ['a', 'B'], hasMore: true })
  await list.more()
  expect(list.items).toEqual(['a', 'B', 'c'])
})
