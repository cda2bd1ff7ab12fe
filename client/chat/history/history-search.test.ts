import { expect, test, vi } from 'vitest'
import type { MessageSearch } from '#common/im/operations.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { Message } from '#im/sdk/types.ts'
import { FoundMessages } from './found-messages.ts'
import { HistorySearch } from './history-search.ts'

const conversationId = 'me|1|ann'

test('a search follows the typed text, loads older results, and drops revoked messages', async () => {
  vi.useFakeTimers()
  const page = (to = 1000) =>
    Array.from({ length: Math.min(100, to - 850) }, (_, n) => ({ createTime: to - n, messageClientId: `${to - n}` }) as Message)
  const searchMessages = vi.fn(async ({ to }: MessageSearch) => ({ code: 0, data: page(to) }))
  const im = fakeIm({ searchMessages })
  const search = new HistorySearch(im, conversationId)
  const wait = () => vi.advanceTimersByTimeAsync(300)
  for (const text of ['山', '山 ', '山😀']) search.change({ text })
  await wait()
  await search.found?.list.more()
  await search.found?.list.more()
  expect(searchMessages.mock.calls).toEqual([[{ conversationId, text: '山[大笑]' }], [{ conversationId, text: '山[大笑]', to: 900 }]])
  im.tell('onMessageRevoked', { ref: { messageClientId: '900' } as Message, revokeAccountId: 'ann' })
  expect(search.found?.list.items.map(({ createTime }) => createTime)).not.toContain(900)
  expect(search.found?.list).toMatchObject({ items: { length: 149 }, hasMore: false })

  search.change({ text: ' ' })
  await wait()
  expect([search.isEmpty, search.found]).toEqual([true, undefined])
  search.change({ days: { from: 5, to: 9 } })
  await wait()
  await search.found?.list.more()
  expect(searchMessages).toHaveBeenLastCalledWith({ conversationId, from: 5, to: 9 })
  vi.useRealTimers()
})

test('a search goes on after a page whose messages are all filtered out', async () => {
  const found = Array.from({ length: 150 }, (_, n) => ({ createTime: 150 - n }) as Message)
  const searchMessages = async ({ to = 150 }: MessageSearch) => ({ code: 0, data: found.filter(({ createTime }) => createTime <= to).slice(0, 100) })
  const { list } = new FoundMessages(
    fakeIm({ searchMessages }),
    () => ({ conversationId }),
    ({ createTime }) => createTime <= 40,
  )
  await list.more()
  expect(list).toMatchObject({ items: [], isEmpty: false })
  await list.more()
  expect([list.items.length, list.hasMore]).toEqual([40, false])
})
