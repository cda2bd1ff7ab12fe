import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { OrderKind } from '#common/cashier.ts'
import type { CirclePost, Visibility } from '#common/circle.ts'
import type { CircleComment } from '#common/circle-comments.ts'
import { day, hour } from '#common/durations.ts'
import { MessageType } from '#common/im/records.ts'
import type { ListPage } from '#common/pages.ts'
import type { CheckInStatus, TaskCard, TaskCardStatus, TaskList } from '#common/tasks.ts'
import type { AssetRecord, OrderRecord } from '#common/wallet.ts'
import { textIn, textTo } from '#server/im/testing.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { Tasks, taskFile } from './tasks.ts'

const title = ['任务', 'Task']
const link = 'circle'
const card = { name: title, remark: title }
const file = {
  tasks: [
    { id: 'sign', kind: 'checkIn', line: 'COIN', reward: 5, title },
    { id: 'post', kind: 'post', line: 'COIN', reward: 10, title, link },
    { id: 'comment', kind: 'comment', line: 'COIN', reward: 2, times: 2, title, link, byCard: true },
    { id: 'share', kind: 'share', line: 'COIN', reward: 3, title, link },
    { id: 'profile', kind: 'profile', line: 'EXP', reward: 100, title, link },
    { id: 'name', kind: 'realName', line: 'COIN', reward: 50, title, link },
  ],
  cards: [
    { id: 'm1', cents: 600, days: 30, ...card },
    { id: 'trial', cents: 0, days: 90, ...card },
  ],
}
/** Pevo (the app's currency) that a task card earns each day: 5 for the check-in, and 2 for each of two comments. */
const aDay = 9

let server: TestServer
const offered = vi.spyOn(taskFile, 'content')
beforeAll(async () => {
  offered.mockReturnValue(Tasks.parse(file))
  server = await startTestServer()
})
afterAll(async () => {
  await server.close()
  offered.mockRestore()
})

const untilMidnight = () => day - ((server.clock.now() + 8 * hour) % day)

const coinsOf = async (anna: TestAccount) => (await anna.get<{ balance: number }>('/api/coin/balance')).data?.balance
const tasksOf = async (anna: TestAccount) => (await anna.get<TaskList>('/api/welfare/tasks')).data
const checkIn = (anna: TestAccount) => anna.post('/api/check-in')
const runOf = async (anna: TestAccount) => (await anna.get<CheckInStatus>('/api/check-in/status')).data
const publish = async (author: TestAccount, visibility: Visibility = 'SQUARE') => {
  const rules = { visibility, commentPerm: 'ALL', forbidDownload: 0, forbidShare: 0 }
  return (await author.post<CirclePost>('/api/circle/posts', { content: '晚霞', mediaList: [], mentionAccounts: [], ...rules })).data?.id ?? ''
}
const comment = async (anna: TestAccount, postId: string) =>
  (await anna.post<CircleComment>('/api/circle/comments', { postId, content: '真美' })).data?.id
const cardOf = (postId: string) => ({ messageType: MessageType.custom, attachment: { type: 'circle_share', data: { postId } } })
const buy = (anna: TestAccount, tierCode: string, price: number) =>
  anna.post('/api/welfare/auto-task-card/buy-coin', { tierCode, price, paymentMethod: 'coin' })

/** Each row: what a person does, and how much of the app's currency they earn with it. */
test.each<[string, (anna: TestAccount, ben: TestAccount) => Promise<unknown>, number]>([
  [
    'a post is rewarded once a day, even if it is deleted and published again',
    async anna => {
      await anna.delete(`/api/circle/posts/${await publish(anna)}`)
      await publish(anna)
    },
    10,
  ],
  ['a post that only its author sees is not rewarded', anna => publish(anna, 'SECRET'), 0],
  [
    'comments are rewarded on two posts of other people, and once on each',
    async (anna, ben) => {
      const [first, second, third, own] = [await publish(ben), await publish(ben), await publish(ben), await publish(anna, 'SECRET')]
      await comment(anna, own)
      await anna.delete(`/api/circle/comments/${await comment(anna, first)}`)
      for (const post of [first, first]) await comment(anna, post)
      expect(await coinsOf(anna)).toBe(2)
      for (const post of [second, third]) await comment(anna, post)
    },
    4,
  ],
  [
    'sharing a post is rewarded when another person receives it, and not when the app only claims so',
    async (anna, ben) => {
      const [post, device] = [await publish(ben), await anna.connect()]
      await anna.post('/api/circle/share', { postId: post, channel: 'im' })
      await device.ask('sendMessage', textTo(anna, cardOf(post) as object))
      await device.ask('sendMessage', textIn(await server.team(anna), cardOf(post) as object))
      expect(await coinsOf(anna)).toBe(0)
      await device.ask('sendMessage', textTo(ben, cardOf(post) as object))
    },
    3,
  ],
  [
    'verifying a name is rewarded once, even after a rejection',
    async anna => {
      const prove = () => anna.post('/api/user/realname/submit', { realName: '李安娜', idCard: '000000199604180016' })
      await prove()
      await server.admin(`reject-real-name ${anna.id} 照片不清楚`)
      await server.advance(day)
      await prove()
    },
    50,
  ],
  [
    'a check-in that is sent twice at the same moment is rewarded once',
    async anna => {
      const answers = await Promise.all([checkIn(anna), checkIn(anna)])
      expect(answers.map(({ code, data, message }) => (code === 0 ? data : message))).toEqual(
        expect.arrayContaining([{ rewardCoins: 5, continuousDays: 1 }, '今天已经签过']),
      )
    },
    5,
  ],
])('%s', async (_, act, coins) => {
  const [anna, ben] = [await server.account(), await server.account()]
  await act(anna, ben)
  expect(await coinsOf(anna)).toBe(coins)
})

test('days begin at midnight in China, and a missed day ends the series of check-ins', async () => {
  const anna = await server.account()
  await server.advance(untilMidnight() - 1)
  await checkIn(anna)
  expect(await tasksOf(anna)).toMatchObject({ todayGainedCoin: 5, tasks: [{ taskId: 'sign', completedCount: 1 }, {}, {}, {}, {}, {}] })
  await server.advance(1)
  expect([await runOf(anna), await tasksOf(anna)]).toMatchObject([
    { todayChecked: false, continuousDays: 1 },
    { todayGainedCoin: 0, tasks: [{ taskId: 'sign', completedCount: 0 }, {}, {}, {}, {}, {}] },
  ])
  expect(await checkIn(anna)).toMatchObject({ data: { continuousDays: 2 } })
  await server.advance(2 * day)
  expect([await runOf(anna), await checkIn(anna)]).toMatchObject([{ continuousDays: 0 }, { data: { continuousDays: 1 } }])
})

test('an account that completed its profile before the task existed is rewarded once', async () => {
  const vipUntil = server.clock.now() + 3 * day
  const anna = await server.account({ avatar: '/files/avatar/a.png', sign: '你好', gender: 2, birthday: '1996-04-18', vipUntil })
  const earned = async () => {
    const { tasks = [], todayGainedExp } = (await tasksOf(anna)) ?? {}
    return [todayGainedExp, tasks.find(({ taskId }) => taskId === 'profile')]
  }
  const paid = [130, expect.objectContaining({ reward: 130, completedCount: 1 })]
  expect([await earned(), await earned()]).toEqual([paid, paid])
  for (const signature of ['', '又来了']) await anna.put('/api/user/profile', { signature })
  await server.advance(day)
  expect(await earned()).toEqual([0, expect.objectContaining({ completedCount: 1 })])
})

test("a task card completes today's open tasks and those of each following day, until it ends", async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  await server.admin(`pevo ${anna.id} 600 欢迎`)
  await server.advance(untilMidnight() + 12 * hour)
  await comment(anna, await publish(ben))
  expect(await buy(anna, 'm1', 600)).toMatchObject({ code: 0 })
  expect([await coinsOf(anna), await checkIn(anna)]).toEqual([aDay, expect.objectContaining({ message: '今天已经签过' })])
  await comment(anna, await publish(ben))
  await server.advance(day)
  expect(await coinsOf(anna)).toBe(2 * aDay)

  server.clock.advance(5 * day)
  expect(await runOf(anna)).toEqual({ todayChecked: true, continuousDays: 7 })
  expect(await coinsOf(anna)).toBe(7 * aDay)
  await server.advance(26 * day)
  expect([await coinsOf(anna), await runOf(anna)]).toEqual([31 * aDay, { todayChecked: false, continuousDays: 0 }])
})

test('an account gets the free card once, and a bought card extends it', async () => {
  const anna = await server.account()
  const cards = async () => (await anna.get<TaskCard[]>('/api/welfare/auto-task-card/tiers')).data?.map(({ tierCode }) => tierCode)
  const status = async () => (await anna.get<TaskCardStatus>('/api/welfare/auto-task-card/status')).data
  const until = async () => (await status())?.expireTime
  expect(await status()).toEqual({ active: false, expireTime: '', daily: { tasks: ['任务'], coins: aDay, experience: 0 } })
  expect([await cards(), await buy(anna, 'm1', 0), await buy(anna, 'm99', 0)]).toEqual([
    ['m1', 'trial'],
    expect.objectContaining({ code: 1003 }),
    expect.objectContaining({ message: '这张卡暂时不能开通，请换一张' }),
  ])
  const answers = await Promise.all([buy(anna, 'trial', 0), buy(anna, 'trial', 0)])
  expect(answers.filter(({ code }) => code === 0)).toHaveLength(1)
  expect([await cards(), await coinsOf(anna)]).toEqual([['m1'], aDay])
  const { data: orders } = await anna.get<ListPage<OrderRecord>>(`/api/account/recharge-orders?bizType=${OrderKind.taskCard}`)
  expect(orders).toMatchObject({ total: 1, list: [{ title: '自动任务卡 任务', amount: 0 }] })

  const free = Date.parse(`${(await until())?.replace(' ', 'T')}+08:00`)
  await server.admin(`pevo ${anna.id} 600 欢迎`)
  await buy(anna, 'm1', 600)
  expect(Date.parse(`${(await until())?.replace(' ', 'T')}+08:00`) - free).toBe(30 * day)
  await server.advance(day)
  const { data: records } = await anna.get<ListPage<AssetRecord>>('/api/coin/records')
  expect(records?.list.map(({ amount }) => amount)).toEqual([aDay, -600, 600, aDay])
})

test.each([
  ['A card earns more Pevo than it costs', { cards: [{ id: 'm1', cents: 278, days: 30, ...card }] }],
  ['People get Pevo for their check-in: one task says how many', { tasks: file.tasks.slice(1) }],
  ['Two have the same id', { cards: [file.cards[0], file.cards[0]] }],
])('a mistake in the task file is reported as: %s', (problem, change) => {
  expect(Tasks.safeParse({ ...file, ...change }).error?.issues).toMatchObject([{ message: problem }])
})
