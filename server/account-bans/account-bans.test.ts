import { afterAll, beforeAll, expect, test } from 'vitest'
import { day } from '#common/durations.ts'
import type { ListPage } from '#common/pages.ts'
import type { TodayBan } from '#common/reports.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test("everybody can read the reasons of today's bans, but no full account numbers; a lifted ban disappears", async () => {
  const [anna, ben] = [await server.account(), await server.account({ id: '378875771' })]
  const bans = async () => (await anna.get<ListPage<TodayBan>>('/api/report/today-bans')).data?.list
  expect(await server.admin(`ban ${ben.id} 3 nonsense 骂了林小满`)).toMatchObject({ exitCode: 1 })
  await server.admin(`ban ${ben.id} 3 harassment 骂了林小满`)
  expect(await bans()).toEqual([{ id: expect.any(String), account: '37*****71', type: '骚扰辱骂' }])
  await server.admin(`unban ${ben.id}`)
  expect(await bans()).toEqual([])

  await server.admin(`ban ${ben.id} 3 spam 广告`)
  await server.advance(day)
  expect(await bans()).toEqual([])
})
