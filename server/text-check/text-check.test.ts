import { afterAll, beforeAll, expect, test } from 'vitest'
import { ImCode } from '#common/im/codes.ts'
import { MessageType, type OutgoingMessage } from '#common/im/records.ts'
import { textTo } from '#server/im/testing.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'
import { findBannedNameWord, findBannedWord } from './banned-words.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test.each([
  ['晚上一起吃饭吗', undefined, undefined],
  ['低价代开发票', '代开发票', '代开发票'],
  ['出售 身份证', '(出售|收购|买卖).{0,4}(枪支|弹药|身份证)', '(出售|收购|买卖).{0,4}(枪支|弹药|身份证)'],
  ['稳赚不赔', undefined, '稳赚不赔'],
  ['稳赚不赔，赌球', '赌球', '赌球'],
  ['TOVREL 小助手', undefined, 'tovrel'],
  ['Tovrel友2222、Tovrel友3333', undefined, undefined],
  ['系统\u200b消息', undefined, '系统消息'],
  ['系统\u2800消息', undefined, '系统消息'],
  ['代开\u2060发票', '代开发票', '代开发票'],
  ['ＴＯＶ\u200aＲＥＬ', undefined, 'tovrel'],
])('the filter finds in the text %j: %j, and in the same name: %j', (text, inText, inName) => {
  expect([findBannedWord(text), findBannedNameWord(text)]).toEqual([inText, inName])
})

test('a blocked message is visible only to its sender, and names that look official are refused', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const [device, bens] = [await anna.connect(), await ben.connect()]
  const kept = { text: '低价代开发票', errorCode: ImCode.contentFilter }
  const outgoing = textTo(ben, { text: kept.text })
  for (const _again of [1, 2]) {
    const { code, data, errorDetails = '' } = await device.request('sendMessage', outgoing)
    expect([code, data, JSON.parse(errorDetails)]).toMatchObject([ImCode.contentFilter, kept, { ext: { antispam: { label: 400 } } }])
  }
  const list = { offset: 0, limit: 10 }
  expect(await device.ask('getConversationList', list)).toMatchObject({ conversations: [{ lastMessage: kept }] })
  expect([(await bens.ask('getConversationList', list)).conversations, bens.events]).toEqual([[], []])
  expect(await device.request('sendMessage', textTo(ben, { text: '发票收到了' }))).toMatchObject({ code: ImCode.ok })
  expect(await anna.put('/api/user/profile', { nickname: '官方客服' })).toMatchObject({ code: 1000, message: '昵称包含敏感词，请修改' })
})

const url = '/files/message/202603/abcdefgh.pdf'
test.each<[string, Partial<OutgoingMessage>]>([
  ['the name of a file', { messageType: MessageType.file, attachment: { url, name: '赌球.pdf', ext: 'pdf', size: 1 } }],
  ['a title and its text', { messageType: MessageType.custom, attachment: { type: 102, data: { title: '周末赌', body: '球' } } }],
  ['a card', { messageType: MessageType.custom, attachment: { type: 'any', data: { rows: [{ words: '赌球' }] } } }],
])('banned words are also found in %s', async (_, message) => {
  const [anna, ben] = [await server.account(), await server.account()]
  expect(await (await anna.connect()).request('sendMessage', textTo(ben, message))).toMatchObject({ code: ImCode.contentFilter })
})

test('the reader of a suspicious message gets a warning, which the sender cannot forge', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const device = await anna.connect()
  const send = async (text: string) => {
    const sent = await device.ask('sendMessage', textTo(ben, { text, serverExtension: '{"kept":1,"yxSensitive":{"word":"forged"}}' }))
    return JSON.parse(sent.serverExtension ?? '')
  }
  expect(await send('这个稳赚不赔')).toMatchObject({
    kept: 1,
    yxSensitive: { hit: 1, categoryId: 'fraud', categoryName: '诈骗风险', word: '稳赚不赔' },
  })
  expect(await send('晚上见')).not.toHaveProperty('yxSensitive')
})
