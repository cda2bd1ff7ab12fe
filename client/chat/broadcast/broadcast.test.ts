import { expect, test, vi } from 'vitest'
import { fakeIm } from '#im/sdk/testing.ts'
import { showAppToast } from '#ui/toast.tsx'
import { Broadcast } from './broadcast.ts'

vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))

test('friends receive a broadcast one after another, and those it did not reach stay selected', async () => {
  const sent: string[] = []
  let running = 0
  let unwilling = 'b'
  const im = fakeIm({
    createTextMessage: (text: string) => ({ text }),
    sendMessage: async ({ text }: { text: string }, conversationId: string, { broadcast }: { broadcast: boolean }) => {
      expect([text, broadcast, ++running]).toEqual(['八点见', true, 1])
      await new Promise(resolve => setTimeout(resolve))
      running--
      sent.push(conversationId)
      return { code: conversationId.endsWith(unwilling) ? 403 : 200 }
    },
  })
  const broadcast = new Broadcast('八点见', im)
  broadcast.toggleAll(['a', 'b', 'c'])
  expect(await broadcast.send()).toBe(false)
  expect(broadcast.receivers.ids).toEqual(['b'])
  expect(showAppToast).toHaveBeenLastCalledWith('发送完成：成功 2，失败 1')
  unwilling = 'nobody'
  expect(await broadcast.send()).toBe(true)
  expect(sent).toEqual(['me|1|a', 'me|1|b', 'me|1|c', 'me|1|b'])
})

test('"all" selects the first 200 friends, and a second tap deselects them', () => {
  const friends = Array.from({ length: 250 }, (_, index) => `friend ${index}`)
  const broadcast = new Broadcast('')
  broadcast.toggleAll(friends)
  expect(broadcast.receivers.ids).toEqual(friends.slice(0, 200))
  expect(showAppToast).toHaveBeenLastCalledWith('最多选择200位联系人')
  broadcast.toggleAll(friends)
  expect(broadcast.receivers.ids).toEqual([])
})
