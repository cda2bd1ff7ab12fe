import type { MallOrderItem } from './mall.ts'
import type { ListPage, PositionQuery } from './pages.ts'
import type { Text } from './text.ts'

/** Before the parcel is on its way, people ask for the money alone; afterwards the goods go back first. */
export type AfterSaleType = 'REFUND_ONLY' | 'RETURN_REFUND'

export type AfterSaleStatus =
  | 'APPLYING'
  | 'APPROVED_WAIT_RETURN'
  | 'RETURNED_WAIT_RECEIVE'
  /** The money is on its way; Pevo need none. */
  | 'REFUNDING'
  | 'REFUNDED'
  | 'REJECTED'
  /** By whoever had asked. */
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

/** Somebody asks the money for an order back, or for some pieces of it. */
export interface AfterSale extends Omit<AfterSaleRequest, 'orderId'> {
  id: string
  afterSaleNo: string
  status: AfterSaleStatus
  /** What was ordered. */
  item: MallOrderItem
  /** In the currency that was paid; the other one is 0. */
  refundCents: number
  refundCoins: number
  createTime: string
  rejectReason?: string
  /** Where the goods go. */
  returnAddress?: string
  returnLogisticsName?: string
  returnTrackingNo?: string
  refundTime?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/mall/after-sales'(query: PositionQuery): ListPage<AfterSale>
    'POST /api/mall/after-sales'(request: AfterSaleRequest): AfterSale
    'GET /api/mall/after-sales/:afterSaleId'(): AfterSale
    'POST /api/mall/after-sales/:afterSaleId/cancel'(): AfterSale
    'POST /api/mall/after-sales/:afterSaleId/return-logistics'(parcel: { logisticsName: string; trackingNo: string }): AfterSale
  }
}
