import { expect, test, vi } from 'vitest'
import { type ListPage, PagedList } from './paged-list.tsx'

/** A list whose answers come when the test gives them. */
function listWithAnswers() {
  const asked: { page: number; answer: (page: ListPage<string>) => void; fail: (error: Error) => void }[] = []
  const list = new PagedList<string>(page => new Promise((answer, fail) => asked.push({ page, answer, fail })))
  const latest = () => asked.at(-1) ?? expect.fail('nothing was asked')
  return { list, asked, latest }
}
const settled = () => vi.waitFor(() => {})

test('a failed page is asked for again, and none is skipped', async () => {
  const { list, asked, latest } = listWithAnswers()
  const first = list.more()
  await list.more()
  expect(asked).toHaveLength(1)
  latest().answer({ items: ['a'], hasMore: true })
  await first

  const second = list.more()
  latest().fail(new Error('网络连不上'))
  await second
  expect(list).toMatchObject({ state: 'failed', message: '网络连不上', items: ['a'], refreshFailed: false })

  const again = list.more()
  latest().answer({ items: ['b'], hasMore: false })
  await again
  await list.more()
  expect(asked.map(({ page }) => page)).toEqual([1, 2, 2])
  expect(list).toMatchObject({ state: 'idle', items: ['a', 'b'] })
})

test('a late answer changes nothing once the list has started again', async () => {
  const { list, asked, latest } = listWithAnswers()
  void list.refresh()
  const refreshed = list.refresh()
  latest().answer({ items: ['new'], hasMore: false })
  await refreshed
  asked[0]?.answer({ items: ['old'], hasMore: true })
  await settled()
  expect(list).toMatchObject({ items: ['new'], hasMore: false })
})

test('a refresh that fails leaves what is shown, and the next page where it was', async () => {
  const { list, latest } = listWithAnswers()
  const first = list.more()
  latest().answer({ items: ['a'], hasMore: true })
  await first
  const refreshed = list.refresh()
  latest().fail(new Error('请求被取消'))
  await refreshed
  expect(list).toMatchObject({ items: ['a'], refreshFailed: true })
  void list.more()
  expect(latest().page).toBe(2)
})
