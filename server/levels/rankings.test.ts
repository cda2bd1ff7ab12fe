import { afterAll, beforeAll, expect, test } from 'vitest'
import { day, hour } from '#common/durations.ts'
import type { Ranking, RankingPeriod } from '#common/levels.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { earnExperience } from './growth.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

async function earn({ id }: TestAccount, amount: number) {
  await server.app.db.write(tx => earnExperience(tx, { accountId: id, amount, title: ['测试', 'Test'], key: `test ${server.clock.now()}` }))
  await server.advance(1)
}
async function ranking(period: RankingPeriod, { account, of }: { account: TestAccount; of: Record<string, TestAccount> }) {
  const { data } = await account.get<Ranking>(`/api/level/rank/${period}`)
  const nameOf = (id: string) => Object.keys(of).find(name => of[name]?.id === id)
  return { list: data?.list.map(({ rank, user, userExp }) => `${rank} ${nameOf(user.accountId)} ${userExp}`), own: [data?.myRank, data?.myExp] }
}

test('rankings start anew each day and week in China, rank the earlier of two equals higher, and leave out banned and deleted accounts', async () => {
  const [anna, ben, carla, dan] = [await server.account(), await server.account(), await server.account(), await server.account()]
  const of = { anna, ben, carla, dan }
  // Anna earns on Saturday at noon, the others at the very end of Sunday.
  await earn(anna, 50)
  await server.advance(day + 12 * hour - 10)
  await earn(ben, 30)
  await earn(carla, 30)
  expect(await ranking('daily', { account: anna, of })).toEqual({ list: ['1 ben 30', '2 carla 30'], own: [undefined, 0] })
  expect(await ranking('weekly', { account: carla, of })).toEqual({ list: ['1 anna 50', '2 ben 30', '3 carla 30'], own: [3, 30] })

  await server.advance(10)
  await earn(ben, 5)
  // The operator's gifts only count in the total.
  await server.admin(`level ${dan.id} 2`)
  for (const period of ['daily', 'weekly'] as const) {
    expect(await ranking(period, { account: ben, of })).toEqual({ list: ['1 ben 5'], own: [1, 5] })
  }
  const all = ['1 dan 100', '2 anna 50', '3 ben 35', '4 carla 30']
  expect(await ranking('total', { account: carla, of })).toEqual({ list: all, own: [4, 30] })

  await server.admin(`ban ${dan.id} 1 spam 广告`)
  await anna.post('/api/user/cancel')
  await server.advance(7 * day)
  await server.admin(`ban ${ben.id} 1 spam 广告`)
  expect(await ranking('total', { account: carla, of })).toEqual({ list: ['1 dan 100', '2 carla 30'], own: [2, 30] })
})

test('an account beyond the first hundred still gets its own rank', async () => {
  const late = await server.account()
  await server.advance(7 * day)
  const crowd = await Promise.all(Array.from({ length: 104 }, () => server.account()))
  await server.app.db.write(async tx => {
    for (const [index, { id }] of crowd.entries())
      await earnExperience(tx, { accountId: id, amount: index < 3 ? 10 : 20, title: ['测试', 'Test'], key: 'crowd' })
  })
  await server.advance(1)
  await earn(late, 10)
  const { data } = await late.get<Ranking>('/api/level/rank/daily')
  expect(data?.list).toHaveLength(100)
  expect(data).toMatchObject({ myRank: 105, myExp: 10 })
})
