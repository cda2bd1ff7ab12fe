import type { Receiver } from './addresses.ts'
import type { PayMethod, PaymentChoice, PlacedOrder } from './cashier.ts'
import type { ListPage, PageQuery } from './pages.ts'

export interface MallCategory {
  id: string
  name: string
}

/** A product in a list. */
export interface MallProduct {
  id: string
  name: string
  mainImage: string
  /** Price of the cheapest variant. */
  minPriceCents: number
  /** 0: cannot be paid with the app's coins. */
  minPriceCoins: number
  salesCount: number
}

/** A variant of a product, such as a size or colour. */
export interface MallSku {
  id: string
  specText: string
  priceCents: number
  /** 0: cannot be paid with the app's coins. */
  priceCoins: number
  stock: number
  /** Index of the product picture that shows this variant. */
  picture: number
}

export interface MallProductDetail {
  id: string
  name: string
  /** "" if the product has none. */
  productCode: string
  pictures: readonly string[]
  detailHtml: string
  payMethods: readonly PayMethod[]
  /** Text beside the freight costs, which are always 0. */
  freightTip: string
  salesCount: number
  skus: readonly MallSku[]
}

export const mallOrderStatuses = ['PENDING_PAY', 'PENDING_SHIP', 'SHIPPED', 'COMPLETED', 'CLOSED'] as const
export type MallOrderStatus = (typeof mallOrderStatuses)[number]

/** The ordered product. Name, picture and price stay as they were when it was ordered. */
export interface MallOrderItem {
  productId: string
  skuId: string
  productName: string
  skuSpecText: string
  mainImage: string
  priceCents: number
  /** 0: cannot be paid with the app's coins. */
  priceCoins: number
  qty: number
  refundedQty: number
  /** Number of pieces that the buyer can still return. */
  refundableQty: number
}

/** An order for one or more pieces of one product variant. */
export interface MallOrder {
  id: string
  orderNo: string
  status: MallOrderStatus
  item: MallOrderItem
  totalCents: number
  totalCoins: number
  freightTip: string
  payMethods: readonly PayMethod[]
  /** Missing until the order is paid. */
  payMethod?: PayMethod
  receiver: Receiver
  logisticsCompanyName?: string
  trackingNo?: string
  createTime: string
  /** When an unpaid order closes, a shipped one counts as received, or a completed one can no longer be refunded. */
  dueTime?: string
  payTime?: string
  shipTime?: string
  completeTime?: string
  closeTime?: string
  closeReason?: string
}

export interface MallPurchase extends PaymentChoice {
  skuId: string
  qty: number
  addressId: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/mall/categories'(): MallCategory[]
    'GET /api/mall/products'(query: PageQuery & { categoryId?: string }): ListPage<MallProduct>
    'GET /api/mall/products/:productId'(): MallProductDetail
    'GET /api/mall/orders'(query: PageQuery & { status?: MallOrderStatus }): ListPage<MallOrder>
    /** Orders with the app's coins are paid at once. All others wait for the payment. */
    'POST /api/mall/orders'(purchase: MallPurchase): PlacedOrder & { mallOrderId: string }
    'GET /api/mall/orders/:orderId'(): MallOrder
    /** Starts another payment for an unpaid order. */
    'POST /api/mall/orders/:orderId/pay'(paying: PaymentChoice): PlacedOrder
    'POST /api/mall/orders/:orderId/confirm'(): void
    'POST /api/mall/orders/:orderId/cancel'(): void
  }
}
