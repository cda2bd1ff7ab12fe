import { afterAll, beforeAll, expect, test } from 'vitest'
import { day } from '#common/durations.ts'
import { MessageType } from '#common/im/records.ts'
import type { SpiritPair } from '#common/spirit/records.ts'
import { endFriendship, makeFriends } from '#server/friends/friends.ts'
import { chatWith, textTo } from '#server/im/testing.ts'
import { newDataDir, startTestServer, TestAccount, type TestDevice, type TestServer } from '#server/testing.ts'
import { spirits } from './spirits.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const { touchDailyLimit, playExp, touchExp, maxActivePerUser } = spirits.content()

async function friends(on = server): Promise<[TestAccount, TestAccount]> {
  const [anna, ben] = [await on.account(), await on.account()]
  await on.app.db.write(tx => makeFriends(tx, anna.id, ben.id))
  return [anna, ben]
}

const write = async (from: TestAccount, to: TestAccount) => {
  const device = await from.connect()
  await device.ask('sendMessage', textTo(to))
  device.close()
}
const pairOf = async (one: TestAccount, other: TestAccount) => (await one.get<SpiritPair>(`/api/spirit/pair?peerAccount=${other.id}`)).data
const adopt = (one: TestAccount, other: TestAccount, more = {}) =>
  one.post<SpiritPair>('/api/spirit/adopt', { peerAccount: other.id, templateId: 'bubble', ...more })
const touch = (one: TestAccount, other: TestAccount, action = 'TOUCH') =>
  one.post<SpiritPair>('/api/spirit/interact', { peerAccount: other.id, action })

async function talkFor(days: number, one: TestAccount, other: TestAccount, on = server): Promise<void> {
  for (let left = days; left > 0; left--) {
    await write(one, other)
    await write(other, one)
    await on.advance(day)
  }
}

const linesBetween = async (one: TestAccount, other: TestAccount) => {
  const device = await one.connect()
  const messages = await device.ask('getMessagePage', { ...chatWith(one, other), direction: 'older', limit: 50 })
  device.close()
  return messages.filter(({ messageType, serverExtension }) => messageType === MessageType.tip && serverExtension).map(({ text }) => text)
}

test('a day counts when both friends have written, and each sees that the other one has', async () => {
  const [anna, ben] = [await server.account(), await server.account({ vipUntil: server.clock.now() + day })]
  await ben.put('/api/user/welcome-message', { welcomeMessage: '很高兴认识你' })
  await server.app.db.write(tx => makeFriends(tx, anna.id, ben.id))
  const bens = await ben.connect()
  await write(anna, ben)
  await server.advance(1000)
  expect((await bens.next('onSpiritPairChanged')).pair).toMatchObject({
    peerAccount: anna.id,
    chatDays: 0,
    todayMySpoke: false,
    todayPeerSpoke: true,
  })
  for (const [one, other] of [
    [ben, anna],
    [anna, ben],
    [ben, anna],
  ] as const)
    await write(one, other)
  await server.advance(1000)
  expect((await bens.next('onSpiritPairChanged')).pair).toMatchObject({ chatDays: 1, todayMySpoke: true, todayPeerSpoke: true })
  await server.advance(day)
  expect(await pairOf(anna, ben)).toMatchObject({ chatDays: 1, todayMySpoke: false, todayPeerSpoke: false })
})

test('two friends adopt and raise a spirit, which leaves when they stop writing, and returns when they write again', async () => {
  const [anna, ben] = await friends()
  await talkFor(4, anna, ben)
  expect((await adopt(anna, ben)).code).not.toBe(0)
  await talkFor(1, anna, ben)
  expect(await adopt(anna, ben)).toMatchObject({ data: { chatDays: 5, spirit: { name: '团团', stage: 'EGG', level: 1, exp: 0, status: 'ACTIVE' } } })
  expect((await adopt(ben, anna)).code).not.toBe(0)

  expect((await touch(anna, ben, 'PLAY')).message).toBe('当前阶段暂不可使用该互动')
  for (let left = touchDailyLimit; left > 0; left--) expect(await touch(anna, ben)).toMatchObject({ data: { touchRemainToday: left - 1 } })
  expect((await touch(anna, ben)).message).toBe('今日次数已用完')
  const exp = touchDailyLimit * touchExp + playExp
  expect(await touch(ben, anna, 'PLAY')).toMatchObject({ data: { touchRemainToday: touchDailyLimit, spirit: { exp, level: 2, stage: 'YOUNG' } } })
  expect(await ben.post('/api/spirit/rename', { peerAccount: anna.id, name: ' 小圆 ' })).toMatchObject({ data: { spirit: { name: '小圆' } } })

  await server.advance(8 * day)
  expect(await pairOf(anna, ben)).toMatchObject({ touchRemainToday: touchDailyLimit, spirit: { status: 'DECLINING', daysLeft: 7 } })
  await write(anna, ben)
  await server.advance(7 * day)
  expect(await pairOf(ben, anna)).toMatchObject({ mayAdopt: false, spirit: { name: '小圆', status: 'GONE' } })
  expect((await touch(ben, anna)).message).toBe('精灵已消失')
  expect((await adopt(ben, anna)).message).toBe('双方再互聊即可找回原宠，无需重新领养')
  expect(await linesBetween(anna, ben)).toEqual([
    '双方聊天已达到 3 天，再聊 2 天即可领养宠物',
    '双方累计聊天已达 5 天，可以领养宠物啦',
    '你们已经 7 天没有互聊，宠物开始衰退了',
    '因长期未互聊，宠物已消失',
  ])

  await talkFor(1, anna, ben)
  expect(await pairOf(ben, anna)).toMatchObject({ chatDays: 6, spirit: { name: '小圆', status: 'ACTIVE', exp: 0, stage: 'EGG' } })
})

test('messages stored just before a crash still count after the restart', async () => {
  const dir = newDataDir()
  const first = await startTestServer(dir)
  const [anna, ben] = await friends(first)
  await talkFor(4, anna, ben, first)
  await write(anna, ben)
  await write(ben, anna)
  // Stops the server before its jobs have counted the last messages.
  await first.close({ keepData: true })
  const second = await startTestServer(dir)
  const again = ({ id, token, imToken }: TestAccount) => new TestAccount(second, id, token, imToken)
  await second.advance(9 * day)
  expect(await pairOf(again(anna), again(ben))).toMatchObject({ chatDays: 5, mayAdopt: true })
  expect(await linesBetween(again(anna), again(ben))).toHaveLength(2)
  await second.close()
})

test.each<[string, (anna: TestAccount, ben: TestAccount) => Promise<unknown>, (anna: TestAccount, ben: TestAccount) => Promise<unknown>]>([
  [
    'their friendship is ended',
    (anna, ben) => server.app.db.write(tx => endFriendship(tx, ben.id, anna.id)),
    (anna, ben) => server.app.db.write(tx => makeFriends(tx, anna.id, ben.id)),
  ],
  [
    'one has blocked the other',
    async (anna, ben) => (await anna.connect()).ask('addUserToBlockList', { accountId: ben.id }),
    async (anna, ben) => (await anna.connect()).ask('removeUserFromBlockList', { accountId: ben.id }),
  ],
  ['one is banned', (_, ben) => server.admin(`ban ${ben.id} 30 spam 广告`), (_, ben) => server.admin(`unban ${ben.id}`)],
])('while %s, the spirit of two people does not change, and their chat gets no notices about it', async (_, part, reunite) => {
  const [anna, ben] = await friends()
  await talkFor(5, anna, ben)
  await adopt(anna, ben)
  await part(anna, ben)
  await server.advance(20 * day)
  expect(await pairOf(anna, ben)).toMatchObject({ isFrozen: true, spirit: { status: 'FROZEN' } })
  expect((await touch(anna, ben)).code).not.toBe(0)
  await reunite(anna, ben)
  expect(await pairOf(anna, ben)).toMatchObject({ isFrozen: false, spirit: { status: 'ACTIVE' } })
  expect(await linesBetween(anna, ben)).toHaveLength(2)
})

test('a spirit that has left does not come back while one of its friends blocks the other', async () => {
  const [anna, ben] = await friends()
  await talkFor(5, anna, ben)
  await adopt(anna, ben)
  await server.advance(20 * day)
  expect(await pairOf(anna, ben)).toMatchObject({ comesBack: true, spirit: { status: 'GONE' } })
  await (await anna.connect()).ask('addUserToBlockList', { accountId: ben.id })
  expect(await pairOf(anna, ben)).toMatchObject({ comesBack: false, mayAdopt: false, spirit: { status: 'GONE' } })
})

test('a notice about the spirit does not bring back a chat that one friend has deleted from the list', async () => {
  const [anna, ben] = await friends()
  await talkFor(5, anna, ben)
  await adopt(anna, ben)
  const [annas, bens] = [await anna.connect(), await ben.connect()]
  await annas.ask('deleteConversation', { conversationId: chatWith(anna, ben).conversationId, clearMessage: false })
  await server.advance(8 * day)
  const lastLinesOf = async (device: TestDevice) =>
    (await device.ask('getConversationList', { offset: 0, limit: 10 })).conversations.map(({ lastMessage }) => lastMessage?.text)
  expect(await lastLinesOf(bens)).toEqual(['你们已经 7 天没有互聊，宠物开始衰退了'])
  expect(await lastLinesOf(annas)).toEqual([])
  expect(await linesBetween(anna, ben)).toHaveLength(3)
})

test('strangers cannot adopt a spirit, and a blocked friend cannot touch or rename it', async () => {
  const [anna, ben] = await friends()
  const carl = await server.account()
  await write(anna, carl)
  await write(carl, anna)
  await server.advance(1000)
  expect(await pairOf(anna, carl)).toBeUndefined()
  expect((await adopt(anna, carl)).message).toBe('只有好友才能一起养精灵')

  await talkFor(5, anna, ben)
  expect((await adopt(anna, ben, { name: '赌球' })).code).not.toBe(0)
  await adopt(anna, ben)
  await (await ben.connect()).ask('addUserToBlockList', { accountId: anna.id })
  for (const answer of [await touch(anna, ben), await anna.post('/api/spirit/rename', { peerAccount: ben.id, name: '理我' })])
    expect(answer.code).not.toBe(0)
})

test('an account can raise a limited number of spirits; frozen ones do not count', async () => {
  const anna = await server.account()
  const others = await Promise.all(Array.from({ length: maxActivePerUser + 1 }, () => server.account()))
  const last = others[maxActivePerUser] as TestAccount
  await server.app.db.write(async tx => {
    for (const { id } of others) await makeFriends(tx, anna.id, id)
  })
  for (let left = 5; left > 0; left--) {
    for (const other of others) {
      await write(anna, other)
      await write(other, anna)
    }
    await server.advance(day)
  }
  for (const other of others.slice(0, -1)) expect(await adopt(anna, other)).toMatchObject({ code: 0 })
  expect((await adopt(anna, last)).message).toBe(`最多同时养 ${maxActivePerUser} 只精灵`)
  await server.app.db.write(tx => endFriendship(tx, anna.id, others[0]?.id ?? ''))
  expect(await adopt(anna, last)).toMatchObject({ code: 0 })
  expect((await anna.get<SpiritPair[]>('/api/spirit/sync')).data).toHaveLength(maxActivePerUser + 1)
})
