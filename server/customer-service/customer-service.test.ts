import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Agent } from '#common/customer-service.ts'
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
