import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PlacedOrder } from '#common/cashier.ts'
import type { ExpansionTier } from '#common/team-expansion.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const order = (by: TestAccount, teamId: string, tierCode: string, paying: object = {}) =>
  by.post<PlacedOrder>('/api/group-expand/order/create', { tierCode, teamId, paymentMethod: 'alipay', price: prices[tierCode], ...paying })
const prices: Record<string, number> = {}
beforeAll(async () => {
  const { data } = await (await server.account()).get<{ tiers: ExpansionTier[] }>('/api/group-expand/tiers')
  for (const { id, cents } of data?.tiers ?? []) prices[id] = cents
})

/** Returns the status of the order: 1 is paid, 2 is refunded. */
async function pay(by: TestAccount, { data }: { data?: PlacedOrder }) {
  const { data: request } = await by.post<{ orderString: string }>('/api/pay/start', { orderId: data?.orderId })
  return (await by.post<{ status: number }>('/api/pay/cashier', { ticket: request?.orderString, outcome: 'paid' })).data?.status
}

test('the first payment raises the member limit; later payments without effect are refunded', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const teamId = await server.team(anna, { members: [ben] })
  const lost = await server.team(anna, { members: [ben] })
  const annas = await anna.connect()
  const [small, same, large, gone] = [
    await order(ben, teamId, '300'),
    await order(anna, teamId, '500'),
    await order(ben, teamId, '500'),
    await order(ben, lost, '300'),
  ]
  await annas.ask('dismissTeam', { teamId: lost })
  expect([await pay(ben, large), await pay(anna, same), await pay(ben, small), await pay(ben, gone)]).toEqual([1, 2, 2, 2])
  expect((await annas.ask('getTeamInfo', { teamId })).memberLimit).toBe(500)
  const told = annas.events.flatMap(({ event, data }) =>
    event === 'onTeamInfoUpdated' ? [(data as { team: { memberLimit: number } }).team.memberLimit] : [],
  )
  expect(told).toEqual([500])
  const back = await server.app.db.read.selectFrom('refunds').select('amount').execute()
  expect(back.map(({ amount }) => amount).sort()).toEqual([prices['300'], prices['300'], prices['500']].sort())
})

test('only members can buy a higher limit, at its current price and with money', async () => {
  const [anna, stranger] = [await server.account(), await server.account()]
  const [small, large] = [await server.team(anna), await server.team(anna, { memberLimit: 500 })]
  const answers = [
    await order(stranger, small, '500'),
    await order(anna, large, '500'),
    await order(anna, small, '9999', { price: 1 }),
    await order(anna, small, '500', { price: 1 }),
    await order(anna, small, '500', { paymentMethod: 'coin', price: 0 }),
  ]
  expect(answers.map(({ message }) => message)).toEqual([
    '群成员不存在',
    '群规模已经够大了',
    '没有这个扩群方案',
    '价格刚刚有变化，请看过再付款',
    '这种支付方式暂时不可用',
  ])
})
