import type { MallOrderItem } from './mall.ts'
import type { ListPage, PageQuery } from './pages.ts'
import type { Text } from './text.ts'

/** REFUND_ONLY before the parcel is shipped. Afterwards, RETURN_REFUND: the buyer sends the goods back first. */
export type AfterSaleType = 'REFUND_ONLY' | 'RETURN_REFUND'

export type AfterSaleStatus =
  | 'APPLYING'
  | 'APPROVED_WAIT_RETURN'
  | 'RETURNED_WAIT_RECEIVE'
  /** The payment provider is returning the money. Refunds in the app's coins skip this state. */
  | 'REFUNDING'
  | 'REFUNDED'
  | 'REJECTED'
  /** The buyer has withdrawn the request. */
  | 'CLOSED'

export const afterSaleReasons = {
  unwanted: ['不想要了', 'I changed my mind'],
  size: ['尺码不合适', 'It does not fit'],
  different: ['商品与描述不符', 'Not as described'],
  quality: ['质量问题', 'Poor quality'],
  wrong: ['发错货', 'Wrong goods'],
  other: ['其他', 'Something else'],
} satisfies Record<string, Text>
export type AfterSaleReason = keyof typeof afterSaleReasons

export const afterSaleLimits = { description: 200, company: 30, trackingNo: 40 } as const

export interface AfterSaleRequest {
  orderId: string
  type: AfterSaleType
  refundQty: number
  reason?: AfterSaleReason
  description: string
}

/** A buyer's request for a refund, for all or some pieces of an order. */
export interface AfterSale extends Omit<AfterSaleRequest, 'orderId'> {
  id: string
  afterSaleNo: string
  status: AfterSaleStatus
  item: MallOrderItem
  /** 0 if the order was paid with Pevo, the app's coin. */
  refundCents: number
  /** In Pevo. 0 if the order was paid with money. */
  refundCoins: number
  createTime: string
  rejectReason?: string
  /** Where the buyer sends the goods. */
  returnAddress?: string
  returnLogisticsName?: string
  returnTrackingNo?: string
  refundTime?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/mall/after-sales'(query: PageQuery): ListPage<AfterSale>
    'POST /api/mall/after-sales'(request: AfterSaleRequest): AfterSale
    'GET /api/mall/after-sales/:afterSaleId'(): AfterSale
    'POST /api/mall/after-sales/:afterSaleId/cancel'(): AfterSale
    'POST /api/mall/after-sales/:afterSaleId/return-logistics'(parcel: { logisticsName: string; trackingNo: string }): AfterSale
  }
}
