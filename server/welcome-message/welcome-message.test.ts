import { afterAll, beforeAll, expect, test } from 'vitest'
import { day } from '#common/durations.ts'
import { MessageType } from '#common/im/records.ts'
import { makeFriends } from '#server/friends/friends.ts'
import { chatWith } from '#server/im/testing.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test("a person who adds a VIP gets the VIP's welcome message, until the membership ends", async () => {
  const [anna, ben, carl] = [await server.account({ vipUntil: server.clock.now() + day }), await server.account(), await server.account()]
  const save = (account: typeof anna, welcomeMessage: string) => account.put('/api/user/welcome-message', { welcomeMessage })
  const befriend = (applicant: typeof anna, recipient: typeof anna) => server.app.db.write(tx => makeFriends(tx, applicant.id, recipient.id))
  const linesOf = async (reader: typeof anna) => {
    const messages = await (await reader.connect()).ask('getMessagePage', { ...chatWith(reader, anna), direction: 'newer', limit: 10 })
    return messages.map(({ messageType, senderId, text }) => (messageType === MessageType.tip ? 'first line' : [senderId, text]))
  }
  expect(await save(ben, '你好呀，聊两句？')).toMatchObject({ message: '开通VIP会员才能保存欢迎语' })
  expect(await save(anna, ' 四个字啊 ')).toMatchObject({ message: '欢迎语至少要 5 个字' })
  expect(await save(anna, ' 你好，我是安娜 ')).toEqual({ code: 0 })
  expect((await anna.get('/api/user/welcome-message')).data).toEqual({ welcomeMessage: '你好，我是安娜' })

  const bens = await ben.connect()
  await befriend(ben, anna)
  expect(await linesOf(ben)).toEqual(['first line', [anna.id, '你好，我是安娜']])
  expect((await bens.ask('getConversationList', { offset: 0, limit: 10 })).conversations).toMatchObject([{ unreadCount: 1 }])

  await server.advance(day)
  await befriend(carl, anna)
  expect(await linesOf(carl)).toEqual(['first line'])
})
