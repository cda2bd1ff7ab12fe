import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { UserProfile } from '#common/accounts.ts'
import { day } from '#common/durations.ts'
import { levelAt, levelStart, type VipLevelStatus, vipLevelOf } from '#common/levels.ts'
import { makeFriends } from '#server/friends/friends.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { earnExperience } from './growth.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const earn = ({ id }: TestAccount, amount: number, key = `test ${Math.random()}`) =>
  server.app.db.write(tx => earnExperience(tx, { accountId: id, amount, title: ['测试', 'Test'], key }))
const levelOf = async (account: TestAccount) => (await account.get<UserProfile>(`/api/users/${account.id}`)).data?.userLevel

test('each level begins at its experience, and not one point earlier', () => {
  for (let level = 2; level <= 100; level++) {
    expect([levelAt(levelStart(level) - 1), levelAt(levelStart(level))]).toEqual([level - 1, level])
  }
  expect([levelAt(0), levelAt(1_000_000)]).toEqual([1, 100])
})

describe('experience', () => {
  test('brings the next level at once, and friends see it', async () => {
    const [anna, ben] = [await server.account(), await server.account()]
    await server.app.db.write(tx => makeFriends(tx, anna.id, ben.id))
    const bens = await ben.connect()
    await earn(anna, 99)
    expect(await levelOf(anna)).toBe(1)
    await earn(anna, 1)
    const [user] = (await bens.next('onUserProfileChanged')).users
    expect(JSON.parse(user?.serverExtension ?? '')).toMatchObject({ userLevel: 2 })
    expect(await levelOf(anna)).toBe(2)
  })

  test('grows faster for VIPs and owners of special numbers, and only once for the same action', async () => {
    const anna = await server.account()
    const earned = [await earn(anna, 10, 'a')]
    await server.admin(`vip ${anna.id} 30`)
    earned.push(await earn(anna, 10, 'b'))
    await server.admin(`pretty-number ${anna.id} 77777`)
    earned.push(await earn(anna, 10, 'c'), await earn(anna, 10, 'c'))
    expect(earned.map(({ amount, balance }) => [amount, balance])).toEqual([
      [10, 10],
      [13, 23],
      [16, 39],
      [16, 39],
    ])
  })

  test('changes with the level that the operator sets', async () => {
    const anna = await server.account()
    for (const [level, experience] of [
      [12, 6600],
      [3, 300],
    ] as const) {
      await server.admin(`level ${anna.id} ${level}`)
      expect(await levelOf(anna)).toBe(level)
      expect(await earn(anna, 1)).toMatchObject({ balance: experience + 1 })
    }
    // The account has this level already, so it keeps its experience.
    await server.admin(`level ${anna.id} 3`)
    expect(await earn(anna, 1)).toMatchObject({ balance: 302 })
  })
})

test('each 30 days as a VIP bring a VIP level, even with a break in between', async () => {
  const anna = await server.account()
  const status = async () => (await anna.get<VipLevelStatus>('/api/level/vip/status')).data
  expect(await status()).toEqual({ vipLevel: 0, vipExp: 0 })
  await server.admin(`vip ${anna.id} 40`)
  expect(await status()).toEqual({ vipLevel: 1, vipExp: 0, nextLevelMinExp: 30 })
  await server.advance(20 * day)
  await server.admin(`vip ${anna.id} 0`)
  await server.advance(5 * day)
  expect(await status()).toEqual({ vipLevel: 0, vipExp: 20 })
  await server.admin(`vip ${anna.id} 365`)
  await server.advance(10 * day)
  expect(await status()).toEqual({ vipLevel: 2, vipExp: 30, nextLevelMinExp: 60 })
  expect([vipLevelOf(269).vipLevel, vipLevelOf(270)]).toEqual([9, { vipLevel: 10, vipExp: 270 }])
})
