import type { PayMethod } from './cashier.ts'

export const mallOrderStatuses = ['PENDING_PAY', 'PENDING_SHIP', 'SHIPPED', 'COMPLETED', 'CLOSED'] as const
export type MallOrderStatus = (typeof mallOrderStatuses)[number]

/** So that one account never keeps the shelf from all others. */
export const mallLimits = { unpaidOrders: 5, piecesOfOrder: 20 } as const

/** Where goods go. An order keeps it as it was. */
export interface Receiver {
  receiverName: string
  receiverMobile: string
  province: string
  city: string
  district: string
  detailAddress: string
}

/** What was ordered, as it stood on the page then. */
export interface MallOrderItem {
  productId: string
  skuId: string
  productName: string
  skuSpecText: string
  mainImage: string
  priceCents: number
  /** 0: it cannot be paid with Pevo. */
  priceCoins: number
  qty: number
  refundedQty: number
  /** For so many pieces the money can still be asked back. */
  refundableQty: number
}

/** All pieces of one product that somebody bought at once. */
export interface MallOrder {
  id: string
  orderNo: string
  status: MallOrderStatus
  item: MallOrderItem
  totalCents: number
  totalCoins: number
  payMethods: readonly PayMethod[]
  /** How it was paid. */
  payMethod?: PayMethod
  receiver: Receiver
  logisticsCompanyName?: string
  trackingNo?: string
  createTime: string
  payTime?: string
  shipTime?: string
  completeTime?: string
  closeTime?: string
  closeReason?: string
}
