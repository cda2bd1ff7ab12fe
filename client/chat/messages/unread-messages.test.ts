import { observable, runInAction } from 'mobx'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Conversation } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { MessageList } from './message-list.ts'
import { UnreadMessages } from './unread-messages.ts'

/** A chat whose messages are named by their times. The peer wrote all except those in `own`. */
function chatOf({ loaded, own = [], hasMoreOlder = false }: { loaded: number[]; own?: number[]; hasMoreOlder?: boolean }) {
  const messages = loaded.map(time => ({ messageClientId: String(time), createTime: time, isSelf: own.includes(time) }) as Message)
  const pages = { list: new MessageList(), hasMoreOlder, open: vi.fn(async () => {}) }
  pages.list.insertMessages(messages)
  const unread = new UnreadMessages(pages)
  const eyes = observable.box<{ conversation: Conversation; inView: Message[] } | undefined>(undefined, { deep: false })
  unread.follow(() => eyes.get())
  const look = (inView: number[], conversation: Partial<Conversation> = { unreadCount: 0 }) => {
    const seen = pages.list.messages.filter(({ createTime }) => inView.includes(createTime))
    runInAction(() => eyes.set({ conversation: conversation as Conversation, inView: seen }))
  }
  const lookAway = () => runInAction(() => eyes.set(undefined))
  return { unread, open: pages.open, look, lookAway }
}

test('the button for unread messages leads to a mention, then to the first of them, and disappears once both were in view', async () => {
  const { unread, open, look } = chatOf({ loaded: [1, 2, 3, 4, 5, 6, 7, 8], own: [3] })
  look([], { unreadCount: 5, readTime: 2, mentionedAt: 6 })
  expect(unread.above).toBeUndefined()
  look([7, 8])
  expect([unread.above, unread.count, unread.first?.createTime]).toEqual(['mention', 5, 4])
  await unread.goBack()
  look([5, 6, 7])
  expect(unread.above).toBe('first')
  await unread.goBack()
  expect(open.mock.calls).toEqual([[6], [4]])
  look([3, 4, 5])
  look([7, 8])
  expect([unread.above, unread.first?.createTime]).toEqual([undefined, 4])
})

test('the button for unread messages leads to the first of them even if it is not loaded', async () => {
  const { unread, open, look } = chatOf({ loaded: [50, 51], hasMoreOlder: true })
  look([50, 51], { unreadCount: 40, readTime: 9 })
  expect([unread.above, unread.first]).toEqual(['first', undefined])
  await unread.goBack()
  expect(open).toHaveBeenCalledWith(10)
})

test('leaving the chat for a moment keeps the first unread message', () => {
  const { unread, look, lookAway } = chatOf({ loaded: [1, 2, 3, 4, 5] })
  look([4], { unreadCount: 3, readTime: 1 })
  lookAway()
  look([5], { unreadCount: 1, readTime: 4 })
  expect([unread.above, unread.count, unread.first?.createTime]).toEqual(['first', 4, 2])
  look([2, 3])
  lookAway()
  look([5], { unreadCount: 1, readTime: 4 })
  expect([unread.above, unread.first?.createTime]).toEqual([undefined, 5])
})

test('messages that arrive after a reconnect are not marked as new in an open chat', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { unread, look } = chatOf({ loaded: [1, 2] })
  look([1, 2])
  vi.advanceTimersByTime(60_000)
  look([1, 2], { unreadCount: 1, readTime: 1 })
  expect(unread.first).toBeUndefined()
})
