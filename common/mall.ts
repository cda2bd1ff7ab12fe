import type { Receiver } from './addresses.ts'
import type { Payable, PayMethod, PlacedOrder } from './cashier.ts'
import type { ListPage, PositionQuery } from './pages.ts'

export interface MallCategory {
  id: string
  name: string
}

/** In a list. */
export interface MallProduct {
  id: string
  name: string
  mainImage: string
  /** Of its cheapest variant. */
  minPriceCents: number
  /** 0: it cannot be paid with Pevo. */
  minPriceCoins: number
  salesCount: number
}

/** One variant of a product: what people buy. */
export interface MallSku {
  id: string
  specText: string
  priceCents: number
  /** 0: it cannot be paid with Pevo. */
  priceCoins: number
  stock: number
  /** Which of the product's pictures shows it, from 0. */
  picture: number
}

export interface MallProductDetail {
  id: string
  name: string
  /** "" when it has none. */
  productCode: string
  pictures: readonly string[]
  /** HTML. */
  detailHtml: string
  payMethods: readonly PayMethod[]
  /** Stands beside the freight, which is always 0. */
  freightTip: string
  salesCount: number
  skus: readonly MallSku[]
}

export const mallOrderStatuses = ['PENDING_PAY', 'PENDING_SHIP', 'SHIPPED', 'COMPLETED', 'CLOSED'] as const
export type MallOrderStatus = (typeof mallOrderStatuses)[number]

/** So that one account never keeps the shelf from all others. */
export const mallLimits = { unpaidOrders: 5, piecesOfOrder: 20 } as const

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
  freightTip: string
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

/** One account orders so many pieces. */
export interface MallPurchase extends Payable {
  skuId: string
  qty: number
  addressId: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/mall/categories'(): MallCategory[]
    'GET /api/mall/products'(query: PositionQuery & { categoryId?: string }): ListPage<MallProduct>
    'GET /api/mall/products/:productId'(): MallProductDetail
    'GET /api/mall/orders'(query: PositionQuery & { status?: MallOrderStatus }): ListPage<MallOrder>
    /** Paid with Pevo, it is bought at once; otherwise it waits for the money. */
    'POST /api/mall/orders'(purchase: MallPurchase): PlacedOrder & { mallOrderId: string }
    'GET /api/mall/orders/:orderId'(): MallOrder
    /** Another try for one that is not paid yet. */
    'POST /api/mall/orders/:orderId/pay'(paying: Payable): PlacedOrder
    'POST /api/mall/orders/:orderId/confirm'(): void
    'POST /api/mall/orders/:orderId/cancel'(): void
  }
}
