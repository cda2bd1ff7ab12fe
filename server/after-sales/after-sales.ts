import type { AfterSale, AfterSaleReason, AfterSaleStatus, AfterSaleType } from '#common/after-sales.ts'
import { OrderKind } from '#common/cashier.ts'
import { formatChinaTime } from '#common/china-time.ts'
import { formatYuan } from '#common/money.ts'
import type { Language, Text } from '#common/text.ts'
import { numberOf, type OrderRow } from '#server/cashier/orders.ts'
import type { Defaulted, Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { autoId, createTable, type Migrations } from '#server/core/tables.ts'
import { endRefundRequest, findOrder, notifyBuyer, priceOfPieces, recordRefundRequest, refundPieces, showOrder } from '#server/mall/orders.ts'

export interface AfterSaleRow {
  id: number
  accountId: string
  /** Id of the order in `mallOrders`. */
  orderId: number
  type: AfterSaleType
  status: AfterSaleStatus
  qty: number
  /** The refund: money in `cents`, or Pevo, the app's currency, in `coins`. The other amount is 0. */
  cents: number
  coins: number
  reason: AfterSaleReason | ''
  description: string
  createdAt: number
  /** The operator's reason, shown to the buyer. */
  rejectReason: string
  /** Where the buyer sends the goods, as the operator has entered it. */
  returnAddress: string
  company: string
  trackingNo: string
  refundedAt: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    afterSales: Defaulted<AfterSaleRow, 'id' | 'rejectReason' | 'returnAddress' | 'company' | 'trackingNo' | 'refundedAt'>
  }
}

export const afterSaleTables: Migrations = {
  'after-sales': db =>
    createTable(
      db,
      'afterSales',
      {
        id: autoId,
        accountId: 'text',
        orderId: 'number',
        type: 'text',
        status: 'text',
        qty: 'number',
        cents: 'number',
        coins: 'number',
        reason: 'text',
        description: 'text',
        createdAt: 'number',
        rejectReason: { default: '' },
        returnAddress: { default: '' },
        company: { default: '' },
        trackingNo: { default: '' },
        refundedAt: { default: 0 },
      },
      { indexes: { afterSalesByAccount: ['accountId', 'id'], afterSalesByStatus: ['status', 'id'] } },
    ),
}

type Request = Pick<AfterSaleRow, 'accountId' | 'orderId' | 'type' | 'qty' | 'reason' | 'description'>

/** Creates a refund request. Until the operator decides, the order is not shipped, and nobody can request these pieces again. */
export async function requestRefund(tx: Tx, request: Request): Promise<AfterSaleRow> {
  const { accountId, orderId, type, qty } = request
  const order = await recordRefundRequest(tx, accountId, orderId, qty)
  const isShipped = order.status !== 'PENDING_SHIP'
  if (isShipped && type === 'REFUND_ONLY') refuse(['已发货订单不支持仅退款', 'The parcel is on its way: please send the goods back'])
  if (!isShipped && type === 'RETURN_REFUND') refuse(['未发货订单请选仅退款', 'Nothing was sent yet: please ask for the money alone'])
  return tx
    .insertInto('afterSales')
    .values({ ...request, ...priceOfPieces(order, qty), status: 'APPLYING', createdAt: tx.now })
    .returningAll()
    .executeTakeFirstOrThrow()
}

/** Removes what a deleted account has written in its refund requests. The rest of each request stays as proof of the refund. */
export async function clearBuyerTexts(tx: Tx, accountId: string): Promise<void> {
  await tx.updateTable('afterSales').set({ description: '', company: '', trackingNo: '' }).where('accountId', '=', accountId).execute()
}

export async function cancelRequest(tx: Tx, accountId: string, id: number): Promise<AfterSaleRow> {
  const request = await findOwnRequest(tx, accountId, id)
  requireStatus(request, ['APPLYING', 'APPROVED_WAIT_RETURN'])
  await endRefundRequest(tx, request.orderId, request.qty)
  return updateRequest(tx, request, { status: 'CLOSED' })
}

export async function enterReturnParcel(
  tx: Tx,
  accountId: string,
  id: number,
  parcel: Pick<AfterSaleRow, 'company' | 'trackingNo'>,
): Promise<AfterSaleRow> {
  const request = await findOwnRequest(tx, accountId, id)
  requireStatus(request, ['APPROVED_WAIT_RETURN'])
  return updateRequest(tx, request, { ...parcel, status: 'RETURNED_WAIT_RECEIVE' })
}

/** Accepts the request. The buyer gets the refund after sending the goods back. */
export async function approveReturn(tx: Tx, id: number, returnAddress: string): Promise<void> {
  const request = await findRequest(tx, id)
  if (request.type === 'REFUND_ONLY') refuse(['商品还没有发出', `The goods of request ${id} were never sent: give the money back`])
  requireStatus(request, ['APPLYING'])
  await updateAndNotify(tx, request, { status: 'APPROVED_WAIT_RETURN', returnAddress })
}

export async function approveRefund(tx: Tx, id: number): Promise<AfterSaleRow> {
  const request = await findRequest(tx, id)
  // Accepts returns without a tracking number: the goods may arrive before the buyer has entered it.
  requireStatus(request, request.type === 'REFUND_ONLY' ? ['APPLYING'] : ['APPROVED_WAIT_RETURN', 'RETURNED_WAIT_RECEIVE'])
  await refundPieces(tx, request.orderId, { pieces: request.qty, key: `after-sale ${id}` })
  // A refund in Pevo, the app's currency, is complete at once. Money takes longer, see `completeRefund`.
  return request.coins > 0
    ? updateAndNotify(tx, request, { status: 'REFUNDED', refundedAt: tx.now })
    : updateRequest(tx, request, { status: 'REFUNDING' })
}

/** Refuses a request in any open state, for example because the returned parcel is empty. */
export async function rejectRequest(tx: Tx, id: number, rejectReason: string): Promise<void> {
  const request = await findRequest(tx, id)
  requireStatus(request, openStatuses)
  await endRefundRequest(tx, request.orderId, request.qty)
  await updateAndNotify(tx, request, { status: 'REJECTED', rejectReason })
}

/** Called when the payment provider has accepted a refund. */
export async function completeRefund(tx: Tx, { order, key }: { order: OrderRow; key: string }): Promise<void> {
  const id = /^after-sale (\d+)$/.exec(key)?.[1]
  if (order.kind === OrderKind.mall && id) await updateAndNotify(tx, await findRequest(tx, Number(id)), { status: 'REFUNDED', refundedAt: tx.now })
}

const openStatuses: readonly AfterSaleStatus[] = ['APPLYING', 'APPROVED_WAIT_RETURN', 'RETURNED_WAIT_RECEIVE']

/** Oldest first. */
export const openRequests = (db: Reader): Promise<AfterSaleRow[]> =>
  db.selectFrom('afterSales').selectAll().where('status', 'in', openStatuses).orderBy('id').execute()

function requireStatus({ id, status }: AfterSaleRow, wanted: readonly AfterSaleStatus[]): void {
  if (!wanted.includes(status)) refuse(['售后状态已变化，请刷新后再试', `That cannot be done with request ${id} any more: ${status}`])
}

async function updateRequest(tx: Tx, request: AfterSaleRow, change: Partial<AfterSaleRow>): Promise<AfterSaleRow> {
  await tx.updateTable('afterSales').set(change).where('id', '=', request.id).execute()
  return { ...request, ...change }
}

type Decision = 'APPROVED_WAIT_RETURN' | 'REFUNDED' | 'REJECTED'

/** The English titles are short, because a notice shows only one line of them. */
const noticeTitles: Record<Decision, Text> = {
  APPROVED_WAIT_RETURN: ['退货申请已通过，请寄回商品', 'Please return the goods'],
  REFUNDED: ['退款已完成', 'Refund completed'],
  REJECTED: ['退款申请未通过', 'Refund request refused'],
}

/** Stores the new state and notifies the buyer. */
async function updateAndNotify(tx: Tx, request: AfterSaleRow, decision: Partial<AfterSaleRow> & { status: Decision }): Promise<AfterSaleRow> {
  const { id, orderId, cents, coins } = request
  const amount = coins > 0 ? `${coins} Pevo` : `¥${formatYuan(cents)}`
  const more = decision.returnAddress ?? decision.rejectReason ?? amount
  await notifyBuyer(tx, await findOrder(tx, orderId), noticeTitles[decision.status], more, { afterSaleId: String(id) })
  return updateRequest(tx, request, decision)
}

const unknown: Text = ['售后申请不存在', 'There is no such request']

async function findRequest(db: Reader, id: number): Promise<AfterSaleRow> {
  return (await db.selectFrom('afterSales').selectAll().where('id', '=', id).executeTakeFirst()) ?? refuse(unknown)
}

export async function findOwnRequest(db: Reader, accountId: string, id: number): Promise<AfterSaleRow> {
  const request = await findRequest(db, id)
  return request.accountId === accountId ? request : refuse(unknown)
}

export const requestsOf = (db: Reader, accountId: string) => db.selectFrom('afterSales').selectAll().where('accountId', '=', accountId)

export async function showRequest(db: Reader, request: AfterSaleRow, reader: { language: Language; now: number }): Promise<AfterSale> {
  const { item } = showOrder(await findOrder(db, request.orderId), reader)
  const { id, type, status, qty, cents, coins, reason, description, createdAt, rejectReason, returnAddress, company, trackingNo, refundedAt } =
    request
  return {
    id: String(id),
    afterSaleNo: numberOf(request),
    type,
    status,
    item,
    refundQty: qty,
    refundCents: cents,
    refundCoins: coins,
    description,
    createTime: formatChinaTime(createdAt),
    ...(reason && { reason }),
    ...(rejectReason && { rejectReason }),
    ...(returnAddress && { returnAddress }),
    ...(trackingNo && { returnLogisticsName: company, returnTrackingNo: trackingNo }),
    ...(refundedAt > 0 && { refundTime: formatChinaTime(refundedAt) }),
  }
}
