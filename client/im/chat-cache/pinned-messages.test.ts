import { expect, test } from 'vitest'
import type { PinnedMessage } from '#common/im/records.ts'
import { PinnedMessages } from './pinned-messages.ts'

const pin = (id: string, peer = 'ann') =>
  ({ messageRefer: { messageClientId: id, messageServerId: '', conversationType: 1, senderId: peer, receiverId: 'me' } }) as PinnedMessage

test('the pins of a chat are what the service said last, whatever happens in other chats', async () => {
  const listeners = new Map<string, (data: unknown) => void>()
  const on = (event: string, listener: (data: never) => void) => listeners.set(event, listener as never)
  let answer: object = { code: -1 }
  const pinned = new PinnedMessages({ account: 'me', on, call: async () => answer } as never, 'me|1|ann')
  const shown = () => pinned.pins.map(({ messageRefer }) => messageRefer.messageClientId).join(' ')
  const tell = (event: string, data: object) => listeners.get(event)?.(data)
  pinned.follow()

  await pinned.load()
  expect([pinned.isKnown, pinned.failure]).toEqual([false, expect.stringContaining('网络')])
  answer = { code: 0, data: [pin('b'), pin('a')] }
  await pinned.load()
  tell('onMessagePin', { state: 1, pin: pin('c') })
  tell('onMessagePin', { state: 1, pin: pin('c') })
  tell('onMessagePin', { state: 1, pin: pin('d', 'ben') })
  expect(shown()).toBe('c b a')
  tell('onMessagePin', { state: 0, pin: pin('b') })
  tell('onMessagesDeleted', { refs: [pin('a').messageRefer] })
  answer = { code: -1 }
  await pinned.load()
  expect([shown(), pinned.isKnown]).toEqual(['c', true])
})
