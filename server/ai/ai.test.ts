import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, inject, onTestFinished, test } from 'vitest'
import { AiStream } from '#common/ai.ts'
import { ImCode } from '#common/im/codes.ts'
import { MessageType, P2P, type SentMessage } from '#common/im/records.ts'
import { storeMessage } from '#server/im/messages.ts'
import { chatIn, textIn, textTo } from '#server/im/testing.ts'
import { newDataDir, startTestServer, TestAccount, type TestDevice, type TestServer } from '#server/testing.ts'
import { AiUsers } from './ai-users.ts'
import { type ModelRequest, startModel } from './testing.ts'

const { placeholder, streaming, generated, stopped, aborted } = AiStream

let server: TestServer
let stopModel: () => void
let answer: (asked: ModelRequest) => void
const modelRequests: ModelRequest[] = []
const messagesOf = (index: number): { role: string; content: string }[] => JSON.parse(modelRequests[index]?.body ?? '').messages

beforeAll(async () => {
  const model = await startModel(question => {
    modelRequests.push(question)
    answer(question)
  })
  stopModel = model.stop
  server = await startTestServer(newDataDir(), undefined, { ai: model.service })
})
afterAll(async () => {
  await server.close()
  stopModel()
})
beforeEach(() => {
  modelRequests.length = 0
  answer = ({ say, end }) => {
    say('Yes')
    end()
  }
})

const stateOf = ({ text, aiConfig }: SentMessage) => [text, aiConfig?.aiStreamStatus]
/** Waits until an answer reaches this state, and returns its message. */
async function waitForState(device: TestDevice, how: number): Promise<SentMessage> {
  for (;;) {
    const { message } = await device.next('onMessageModified')
    if (message.aiConfig?.aiStreamStatus === how) return message
  }
}
async function startConversation(account: TestAccount) {
  const device = await account.connect()
  const bot = await device.ask('addUserAIBot', { accountId: 'ai-tovi' })
  return { device, bot, say: (text: string) => device.ask('sendMessage', textTo(bot.accid, { text })) }
}
/** Waits for the empty message that the next answer will be written into. */
async function nextAnswer(device: TestDevice): Promise<SentMessage> {
  for (;;) {
    const { messages } = await device.next('onReceiveMessages')
    const found = messages.find(({ aiConfig }) => aiConfig)
    if (found) return found
  }
}

test('an AI answer is updated while the model writes it, and the next prompt contains the conversation', async () => {
  const anna = await server.account()
  const { device, bot, say } = await startConversation(anna)
  let goOn = () => {}
  answer = async question => {
    question.say('Tomorrow ')
    await new Promise<void>(resolve => {
      goOn = resolve
    })
    question.say('it rains')
    question.write('data: [DONE]\n\n')
    question.end()
  }
  await say('Weather?[大笑]')
  expect(stateOf(await nextAnswer(device))).toEqual(['', placeholder])
  expect(stateOf(await waitForState(device, streaming))).toEqual(['Tomorrow ', streaming])
  goOn()
  expect(await waitForState(device, generated)).toMatchObject({ senderId: bot.accid, receiverId: anna.id, text: 'Tomorrow it rains' })
  expect(await device.ask('getUserAIBotList', { limit: 100 })).toMatchObject({ bots: [{ accid: bot.accid, name: 'Weather?😀' }], hasMore: false })

  await say('Sure?')
  await expect.poll(() => modelRequests.length).toBe(2)
  expect(messagesOf(1).slice(1)).toEqual([
    { role: 'user', content: 'Weather?😀' },
    { role: 'assistant', content: 'Tomorrow it rains' },
    { role: 'user', content: 'Sure?' },
  ])
})

test('only the person who has asked can stop an AI answer or request another one', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const teamId = await server.team(anna, { members: [ben] })
  const [annas, bens] = [await anna.connect(), await ben.connect()]
  answer = ({ say }) => say('Well')
  await annas.ask('sendMessage', textIn(teamId, { text: 'What people say to each other' }))
  const yxAitMsg = { 'ai-tovi': { text: '@Tovi ', segments: [{ start: 0, end: 5, broken: false }] } }
  await annas.ask('sendMessage', textIn(teamId, { text: '@Tovi where?', serverExtension: JSON.stringify({ yxAitMsg }) }))
  const message = await nextAnswer(bens)
  expect(message).toMatchObject({ senderId: anna.id, aiConfig: { accountId: 'ai-tovi', aiStatus: 2 }, threadReply: { senderId: anna.id } })
  await expect.poll(() => modelRequests.length).toBe(1)
  expect(messagesOf(0).slice(1)).toEqual([{ role: 'user', content: '@Tovi where?' }])

  for (const op of ['stopAIStreamMessage', 'regenAIMessage'] as const)
    expect(await bens.request(op, { message })).toMatchObject({ code: ImCode.forbidden })
  await waitForState(bens, streaming)
  await annas.ask('stopAIStreamMessage', { message })
  expect((await waitForState(bens, stopped)).messageServerId).toBe(message.messageServerId)
  modelRequests[0]?.say('never')
  modelRequests[0]?.end()

  answer = ({ say, end }) => {
    say('There')
    end()
  }
  await annas.ask('regenAIMessage', { message })
  expect((await waitForState(bens, generated)).text).toBe('There')
  expect((await annas.ask('getMessagesByRefs', { refs: [message] })).map(stateOf)).toEqual([['Well', stopped]])
  const said = await bens.ask('searchMessages', { ...chatIn(ben, teamId), senderId: anna.id })
  expect(said.map(({ text }) => text)).toEqual(['@Tovi where?', 'What people say to each other'])

  // Uses up the account's rate limit for changes, which also applies to new answers.
  expect(() => {
    for (;;) server.app.limits.takeChange(anna.id)
  }).toThrow()
  expect(await annas.request('regenAIMessage', { message })).toMatchObject({ code: ImCode.tooOften })
})

test.skipIf(!inject('postgresUrl'))('devices on all servers receive the updates of an AI answer, and can stop it', async () => {
  const other = await startTestServer(newDataDir(), server.dataDir, { ai: server.app.settings.ai })
  onTestFinished(() => other.close())
  const anna = await server.account()
  const { say } = await startConversation(anna)
  const elsewhere = await new TestAccount(other, anna.id, anna.token, anna.imToken).connect()
  answer = ({ say }) => say('Well')
  await say('Hello')
  const message = await waitForState(elsewhere, streaming)
  await elsewhere.ask('stopAIStreamMessage', { message })
  modelRequests[0]?.say('never')
  modelRequests[0]?.end()
  expect(stateOf(await waitForState(elsewhere, stopped))).toEqual(['Well', stopped])
})

test.each([
  ['the model fails', ({ end }: ModelRequest) => end(500)],
  ['the model reports an error', ({ write }: ModelRequest) => write('data: {"error":"x"}\n\n')],
  ['the model sends no text', ({ end }: ModelRequest) => end()],
  ['the model writes banned words', ({ say }: ModelRequest) => say('去赌球吧')],
])('an AI answer ends when %s', async (_, way) => {
  answer = way
  const { device, say } = await startConversation(await server.account())
  await say('Hello')
  expect(stateOf(await waitForState(device, aborted))).toEqual(['', aborted])
})

test('when a server has died, another one ends its AI answers', async () => {
  const anna = await server.account()
  const device = await anna.connect()
  const aiConfig = { accountId: 'ai-tovi', aiStatus: 2, aiStreamStatus: streaming } as const
  const draft = { conversationType: P2P, messageType: MessageType.text, senderId: 'ai-tovi', receiverId: anna.id, text: 'Half', aiConfig } as const
  await server.app.db.write(async tx => {
    const { messageServerId } = await storeMessage(tx, draft)
    await tx
      .insertInto('aiAnswers')
      .values({ messageId: Number(messageServerId), aliveUntil: tx.now })
      .execute()
  })
  await server.advance(10_000)
  expect(stateOf(await waitForState(device, aborted))).toEqual(['Half', aborted])
})

test('after 20 requests in a minute, an account gets no more AI answers', async () => {
  const { device, say } = await startConversation(await server.account())
  const call = { accountId: 'translation', requestId: 'r', content: { msg: '你好', type: 0 }, promptVariables: { Language: '日' } } as const
  for (let count = 0; count < 20; count++) await device.ask('proxyAIModelCall', call)
  expect(await device.next('onAIProxyResponse')).toEqual({ code: 200, requestId: 'r', msg: 'Yes' })
  expect(messagesOf(0)[0]?.content).toContain('日 (英 English')
  expect(await device.request('proxyAIModelCall', call)).toMatchObject({ code: ImCode.tooOften })
  await say('And you?')
  await waitForState(device, aborted)
  expect(modelRequests).toHaveLength(20)
})

test('the app gets an error when the model fails', async () => {
  answer = ({ end }) => end(503)
  const device = await (await server.account()).connect()
  await device.ask('proxyAIModelCall', { accountId: 'translation', requestId: 'r', content: { msg: 'x', type: 0 } })
  expect(await device.next('onAIProxyResponse')).toEqual({ code: ImCode.languageModelFailed, requestId: 'r', msg: '' })
})

test('an AI user refuses pictures, blocks and friend requests, and one without chats refuses messages', async () => {
  const anna = await server.account()
  const device = await anna.connect()
  const attachment = { url: '/files/message/202603/x.png', name: 'x.png', ext: 'png', size: 1 }
  const picture = { messageType: MessageType.image, text: '', attachment }
  expect(await device.request('sendMessage', textTo('ai-tovi', picture))).toMatchObject({ code: ImCode.formatNotSupported })
  expect(await device.request('sendMessage', textTo('translation'))).toMatchObject({ code: ImCode.aiMessagesOff })
  expect(await device.request('addUserToBlockList', { accountId: 'ai-tovi' })).toMatchObject({ code: ImCode.cannotBlockAi })
  expect(await anna.post('/api/friend/add', { targetAccount: 'ai-tovi', source: 'card' })).toMatchObject({ message: '对方不允许添加好友' })
})

test('when the operator changes an AI user, connected devices get the change', async () => {
  const place = join(server.dataDir, 'ai-users.json')
  const lin = { account: 'ai-lin', name: 'Lin', instructions: 'Be brief.', aiChat: true, welcomeText: ['你好', 'Hello'] }
  const write = (...users: object[]) => writeFileSync(place, JSON.stringify(users))
  write(lin)
  const users = new AiUsers(server.app, pathToFileURL(place))
  await users.start()
  const device = await (await server.account()).connect()
  await new Promise(resolve => setTimeout(resolve, 20))
  write({ ...lin, name: 'Lina' })
  await server.advance(10_000)
  const [user] = (await device.next('onAIUsersChanged')).users
  expect([user?.name, JSON.parse(user?.serverExtension ?? '')]).toMatchObject(['Lina', { aiChat: 1, pinDefault: 0, welcomeText: ['你好', 'Hello'] }])
})

test('without a model there are no AI users', async () => {
  const bare = await startTestServer()
  onTestFinished(() => bare.close())
  const device = await (await bare.account()).connect()
  expect(await device.ask('getAIUserList')).toEqual([])
  expect(await device.request('addUserAIBot', { accountId: 'ai-tovi' })).toMatchObject({ code: ImCode.notAiAccount })
})
