import { afterAll, beforeAll, expect, test } from 'vitest'
import { serviceAccounts } from '#common/accounts.ts'
import type { AfterSale, AfterSaleRequest } from '#common/after-sales.ts'
import type { PayMethod } from '#common/cashier.ts'
import { day } from '#common/durations.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { P2P } from '#common/im/records.ts'
import type { MallOrder } from '#common/mall.ts'
import type { ListPage } from '#common/pages.ts'
import type { AssetRecord } from '#common/wallet.ts'
import { balanceOf } from '#server/ledger/ledger.ts'
import { newSku, placeTestOrder } from '#server/mall/testing.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const goods = newSku(1000)

/** Creates an account that orders `qty` pieces. Each costs 1 yuan, or 100 Pevo (the app's currency). */
async function createBuyer(qty: number, paymentMethod: PayMethod = 'coin') {
  const anna = await server.account()
  await server.admin(`pevo ${anna.id} 1000 欢迎`)
  const { item, ticket } = await placeTestOrder(server, anna, goods, paymentMethod, { qty })
  if (paymentMethod !== 'coin') await anna.post('/api/pay/cashier', { ticket, outcome: 'paid' })
  return [anna, item] as const
}

const requestRefund = (anna: TestAccount, orderId: string, request: Partial<AfterSaleRequest> = {}) =>
  anna.post<AfterSale>('/api/mall/after-sales', { orderId, type: 'REFUND_ONLY', refundQty: 1, description: '', ...request })
const numberOf = async (asked: ReturnType<typeof requestRefund>) => (await asked).data?.id ?? ''
const read = async (anna: TestAccount, id: string) => (await anna.get<AfterSale>(`/api/mall/after-sales/${id}`)).data
const orderOf = async (anna: TestAccount, id: string) => (await anna.get<MallOrder>(`/api/mall/orders/${id}`)).data
const coinsOf = ({ id }: TestAccount) => balanceOf(server.app.db.read, id, 'COIN')
const operator = async (line: string) => {
  const { exitCode, text } = await server.admin(line)
  return exitCode === 0 ? 'done' : text
}

test('an order that was refunded before shipping is refunded once, and not shipped', async () => {
  const [anna, bought] = await createBuyer(3)
  const request = await numberOf(requestRefund(anna, bought, { refundQty: 2 }))
  expect(await requestRefund(anna, bought, { refundQty: 2 })).toMatchObject({ message: '可退的件数不够' })
  expect(await operator(`ship ${bought} SF1234 顺丰`)).toContain('decide that first')
  expect(await operator(`after-sale ${request} return 仓库`)).toContain('never sent')
  expect(await operator(`after-sale ${request} refund`)).toBe('done')
  expect(await operator(`after-sale ${request} refund`)).toContain('REFUNDED')
  expect(await anna.post(`/api/mall/after-sales/${request}/cancel`)).toMatchObject({ message: '售后状态已变化，请刷新后再试' })
  expect(await coinsOf(anna)).toBe(900)

  const last = await numberOf(requestRefund(anna, bought))
  expect(await operator(`after-sale ${last} refund`)).toBe('done')
  expect([await coinsOf(anna), (await orderOf(anna, bought))?.status]).toEqual([1000, 'CLOSED'])
  const records = (await anna.get<ListPage<AssetRecord>>('/api/coin/records')).data?.list
  expect(records?.map(({ title }) => title.match(/退款|×\d/g))).toEqual([['退款'], ['退款', '×2'], ['×3'], null])
  expect(await operator(`ship ${bought} SF1234 顺丰`)).toContain('does not wait')
})

test("after shipping, the buyer first returns the goods to the operator's address, and then gets the money", async () => {
  const [anna, bought] = await createBuyer(2, 'wechat')
  await operator(`ship ${bought} SF1234 顺丰`)
  expect(await requestRefund(anna, bought)).toMatchObject({ message: '已发货订单不支持仅退款' })
  const returning: Partial<AfterSaleRequest> = { type: 'RETURN_REFUND', refundQty: 2, reason: 'quality', description: '拉链坏了' }
  const request = await numberOf(requestRefund(anna, bought, returning))
  expect(await operator(`after-sale ${request} refund`)).toContain('APPLYING')
  const send = (trackingNo: string) => anna.post(`/api/mall/after-sales/${request}/return-logistics`, { logisticsName: '中通', trackingNo })
  expect((await send('ZT1')).code).not.toBe(0)
  expect((await server.admin('after-sales')).text).toContain(`×2 of 2  2.00 yuan  goods go back\n   waits for a decision\n   质量问题: 拉链坏了`)
  await operator(`after-sale ${request} return 杭州市文三路 2 号 王师傅 13900000000`)
  expect(await read(anna, request)).toMatchObject({ status: 'APPROVED_WAIT_RETURN', returnAddress: '杭州市文三路 2 号 王师傅 13900000000' })
  expect(await send(' ')).toMatchObject({ message: '请填写运单号' })
  await send('ZT1')
  expect((await server.admin('after-sales')).text).toContain('on its way back: 中通 ZT1')
  expect(await operator(`after-sale ${request} refund`)).toBe('done')
  expect(await read(anna, request)).toMatchObject({ status: 'REFUNDING', refundCents: 200, refundCoins: 0 })
  await server.advance(1000)
  expect(await read(anna, request)).toMatchObject({ status: 'REFUNDED', refundTime: expect.any(String) })
  expect([await coinsOf(anna), (await orderOf(anna, bought))?.status]).toEqual([1000, 'CLOSED'])
})

test('the buyer gets a notice for each decision of the operator', async () => {
  const [anna, bought] = await createBuyer(1, 'wechat')
  const device = await anna.connect()
  await operator(`ship ${bought} SF1234 顺丰`)
  const ask = () => numberOf(requestRefund(anna, bought, { type: 'RETURN_REFUND' }))
  await operator(`after-sale ${await ask()} refuse 已经用过了`)
  const request = await ask()
  const { productName } = (await read(anna, request))?.item ?? {}
  await operator(`after-sale ${request} return 杭州市文三路 2 号`)
  await operator(`after-sale ${request} refund`)
  await server.advance(1000)
  const conversationId = conversationIdOf(anna.id, P2P, serviceAccounts.system)
  const notices = await device.ask('getMessagePage', { conversationId, direction: 'older', limit: 10 })
  expect(notices.map(({ attachment }) => attachment)).toMatchObject([
    { title: '你的订单已发货', body: `${productName}\n顺丰 SF1234`, orderId: bought },
    { title: '退款申请未通过', body: `${productName}\n已经用过了` },
    { title: '退货申请已通过，请寄回商品', body: `${productName}\n杭州市文三路 2 号` },
    { title: '退款已完成', body: `${productName}\n¥1.00`, orderId: bought, afterSaleId: request },
  ])
})

test('when buyer and operator act at the same moment, an order is either shipped or refunded', async () => {
  for (let round = 0; round < 5; round++) {
    const [anna, bought] = await createBuyer(2)
    const request = await numberOf(requestRefund(anna, bought, { refundQty: 2 }))
    const decide = (decision: string) => operator(`after-sale ${request} ${decision}`)
    const cancel = async () => ((await anna.post(`/api/mall/after-sales/${request}/cancel`)).code === 0 ? 'done' : '')
    const answers = await Promise.all([decide('refund'), cancel(), decide('refuse 已拆封'), decide('refund'), cancel()])
    expect(answers.filter(answer => answer === 'done')).toHaveLength(1)
    const isShipped = (await operator(`ship ${bought} SF1234 顺丰`)) === 'done'
    expect(await coinsOf(anna)).toBe(isShipped ? 800 : 1000)
  }
})

test('a buyer whose refund is rejected sees the reason and can request it again, until a week after delivery; other accounts cannot read the request', async () => {
  const [[anna, bought], mallory] = [await createBuyer(1), await server.account()]
  await operator(`ship ${bought} SF1234 顺丰`)
  await anna.post(`/api/mall/orders/${bought}/confirm`)
  const ask = () => requestRefund(anna, bought, { type: 'RETURN_REFUND' })
  const first = await numberOf(ask())
  for (const asked of [mallory.get(`/api/mall/after-sales/${first}`), mallory.post(`/api/mall/after-sales/${first}/cancel`)])
    expect(await asked).toMatchObject({ message: '售后申请不存在' })
  await operator(`after-sale ${first} refuse 已经用过了`)
  expect(await read(anna, first)).toMatchObject({ status: 'REJECTED', rejectReason: '已经用过了' })
  await anna.post(`/api/mall/after-sales/${await numberOf(ask())}/cancel`)
  await server.advance(7 * day)
  expect([(await ask()).message, (await orderOf(anna, bought))?.item.refundableQty]).toEqual(['可退的件数不够', 0])
  expect(await requestRefund(mallory, bought)).toMatchObject({ message: '订单不存在' })
})
