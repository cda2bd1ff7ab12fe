import { expect, test, vi } from 'vitest'
import { ImCode } from '#common/im/codes.ts'
import { ImClient } from '#im/sdk/client.ts'
import { MemoryDatabase } from '#im/sdk/store/memory-database.ts'
import { FakeService, fakeIm } from '#im/sdk/testing.ts'
import type { Message } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { sendAllTo, sendTo } from './sending.ts'

vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))

test.each([
  [99, true],
  [100, false],
])(
  'a message to a team of %i, whose chat is not open, wants read receipts: %s; a refusal is explained below the message',
  async (memberCount, readReceiptEnabled) => {
    const insertMessageToLocal = vi.fn()
    const sendMessage = vi.fn(async (data: Message) => ({ code: ImCode.memberMuted, data: { ...data, createTime: 7 } }))
    const im = fakeIm({
      answers: { getTeamInfo: { data: { memberCount } } },
      sendMessage,
      createTipsMessage: (text: string) => ({ text, createTime: 5 }),
      insertMessageToLocal,
    })
    const { isListed, result } = sendTo('me|2|t', { messageClientId: 'a', text: 'hi' } as Message, {}, im)
    expect([await isListed, (await result).code]).toEqual([true, ImCode.memberMuted])
    expect(sendMessage).toHaveBeenCalledWith(
      expect.objectContaining({ messageConfig: expect.objectContaining({ readReceiptEnabled }) }),
      'me|2|t',
      expect.anything(),
    )
    expect(insertMessageToLocal).toHaveBeenCalledWith(expect.objectContaining({ errorCode: ImCode.memberMuted }), 'me|2|t', 'me', 8)
  },
)

test('several messages to a team whose chat is not open keep their order, and load the team only once', async () => {
  const im = fakeIm({ answers: { getTeamInfo: { data: { memberCount: 3 } } }, sendMessage: async (data: Message) => ({ code: ImCode.ok, data }) })
  const messages = ['a', 'b', 'c'].map(text => ({ messageClientId: text, text }) as Message)
  const results = await Promise.all(await sendAllTo('me|2|t', messages, im))
  expect(results.map(({ data }) => data?.text)).toEqual(['a', 'b', 'c'])
  expect(im.call).toHaveBeenCalledTimes(1)
})

test('a message that waits at sign-out is sent after the next sign-in, and is not reported as failed', async () => {
  const service = new FakeService()
  const database = new MemoryDatabase()
  const im = new ImClient({ openSocket: service.openSocket, openDatabase: async () => database, upload: async () => ({ url: '' }) })
  service.reply = ({ op }) => (op === 'sendMessage' ? undefined : { data: [] })
  await im.login('me', 'token')
  const { isListed, result } = sendTo('me|1|ann', im.createTextMessage('hi'), {}, im)
  expect(await isListed).toBe(true)
  await im.logout()
  expect((await result).code).toBe(ImCode.signedOut)
  expect(vi.mocked(showAppToast).mock.calls.join('')).toBe('')
  await im.login('me', 'token')
  await vi.waitFor(() => expect(service.requests.at(-1)).toContain('sendMessage'))
  await im.logout()
})
