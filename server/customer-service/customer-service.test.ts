import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Agent } from '#common/customer-service.ts'
import { day } from '#common/durations.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { P2P } from '#common/im/records.ts'
import { textTo } from '#server/im/testing.ts'
import { startTestServer, TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const agents = async () => (await server.call<Agent[]>('GET', '/api/common/customer-services')).data ?? []

async function hire(name: string) {
  const { text } = await server.admin(`agent ${name}`)
  const [, account = '', password = ''] = /account (\S+) and the password (\S+)$/.exec(text) ?? []
  const signIn = () => server.call<{ token: string; imToken: string }>('POST', '/api/auth/login/password', { account, password, deviceId: 'a' })
  return { account, signIn }
}

test('the first message of a day to customer service is confirmed at once, in the language of the sender', async () => {
  const { account } = await hire('客服小孙')
  const anna = await server.account()
  anna.language = 'en'
  const annas = await anna.connect()
  for (const text of ['My payment is gone', 'Hello?']) await annas.ask('sendMessage', textTo(account, { text }))
  await server.advance(day)
  await annas.ask('sendMessage', textTo(account, { text: 'Is anybody there?' }))
  const messages = await annas.ask('getMessagePage', { conversationId: conversationIdOf(anna.id, P2P, account), direction: 'older', limit: 10 })
  const confirmation = 'Your message has arrived, and is kept. Somebody answers here from 9:00 to 18:00 in China.'
  expect(messages.map(({ text }) => text)).toEqual(['My payment is gone', confirmation, 'Hello?', 'Is anybody there?', confirmation])
  const { conversations } = await annas.ask('getConversationList', { offset: 0, limit: 10 })
  expect(conversations).toMatchObject([{ unreadCount: 0, lastMessage: { text: 'Is anybody there?' } }])
  await server.admin('agent-leaves 客服小孙')
})

test('a customer service agent answers in an ordinary chat, and the next agent takes over the chats', async () => {
  expect(await agents()).toEqual([])
  const { account, signIn } = await hire('客服小周')
  const { data } = await signIn()
  const zhou = new TestAccount(server, account, data?.token ?? '', data?.imToken ?? '')
  const desk = await zhou.connect()
  expect(await agents()).toMatchObject([{ account, nickname: '客服小周', isOnline: true }])

  const anna = await server.account()
  const annas = await anna.connect()
  await annas.ask('sendMessage', textTo(zhou, { text: '充值没到账' }))
  // The sender also receives the first message of a chat, together with the new conversation.
  await annas.next('onReceiveMessages')
  expect((await desk.next('onReceiveMessages')).messages).toMatchObject([{ senderId: anna.id, text: '充值没到账' }])
  expect((await annas.next('onReceiveMessages')).messages).toMatchObject([{ senderId: account, text: expect.stringContaining('9:00-18:00') }])
  await desk.ask('sendMessage', textTo(anna, { text: '马上帮你看' }))
  expect((await annas.next('onReceiveMessages')).messages).toMatchObject([{ senderId: account, text: '马上帮你看' }])
  expect(await zhou.post('/api/user/cancel')).toMatchObject({ message: '这是系统的账号' })

  const second = await hire('客服小林')
  expect((await agents()).map(({ nickname }) => nickname)).toEqual(['客服小周', '客服小林'])
  expect(second.account).not.toBe(account)
  await server.admin('agent-leaves 客服小周')
  expect(await zhou.get('/api/user/account')).toMatchObject({ code: 1002 })
  expect(await signIn()).toMatchObject({ message: '账号或密码不正确' })
  expect((await agents()).map(({ nickname }) => nickname)).toEqual(['客服小林'])
  expect(await annas.request('sendMessage', textTo(zhou))).toMatchObject({ errorDetails: expect.stringContaining('没有客服') })
  expect(await hire('客服小许')).toMatchObject({ account })
  await annas.ask('sendMessage', textTo(zhou))
})
