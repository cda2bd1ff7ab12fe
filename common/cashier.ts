/** `coin`: the app's own currency, Pevo. All other methods take money, through a payment provider. */
export type PayMethod = 'coin' | CashMethod
export type CashMethod = 'alipay' | 'wechat'

export const OrderStatus = { open: 0, paid: 1, failed: 2, expired: 3 } as const
export type OrderStatus = (typeof OrderStatus)[keyof typeof OrderStatus]

/** Kinds of things that people buy. */
export const OrderKind = { recharge: 0, vip: 1, prettyNumber: 2, teamSize: 3, taskCard: 4, mall: 5 } as const
export type OrderKind = (typeof OrderKind)[keyof typeof OrderKind]

/** Parameters for the WeChat app, which handles the payment. */
export interface WeChatPayRequest {
  appId: string
  partnerId: string
  prepayId: string
  packageValue: string
  nonceStr: string
  /** Seconds since 1970. */
  timeStamp: number
  sign: string
}

/** Data with which the phone opens the payment app: a string for Alipay, or an object for WeChat. */
export type PayParams = { orderString: string } | WeChatPayRequest

/** Response to every call that places an order. Orders with the app's coins are paid at once. */
export interface PlacedOrder {
  orderId: string
  merchantOrderNo: string
  paymentMethod: PayMethod
}

/**
 * Part of every request that places an order. `price`: what the buyer has seen, in cents or coins. If it has changed, the server
 * refuses the request.
 */
export interface PaymentChoice<Method extends PayMethod = PayMethod> {
  paymentMethod: Method
  price: number
}

/** The buyer's decision on the page that simulates a payment provider. `ticket`: `orderString` or `prepayId` from `PayParams`. */
export interface Payment {
  ticket: string
  outcome: 'paid' | 'cancelled' | 'failed'
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/pay/config'(): { alipay: boolean; wechat: boolean; apple: false }
    /** Starts the payment of an unpaid order. */
    'POST /api/pay/start'(input: { orderId: string }): PayParams
    'GET /api/coin/order/:orderId'(): { status: OrderStatus }
    'GET /api/vip/order/:orderId'(): { status: OrderStatus }
    'GET /api/pretty/order/:orderId'(): { status: OrderStatus }
    /** Loads the order for the page that simulates a payment provider. */
    'GET /api/pay/cashier'(input: Pick<Payment, 'ticket'>): { title: string; cents: number; status: OrderStatus }
    'POST /api/pay/cashier'(payment: Payment): Pick<Payment, 'ticket'> & { status: OrderStatus }
  }
}
