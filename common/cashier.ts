/** Ways to pay: with what one has here, or with money by a channel outside. */
export type PayMethod = 'coin' | CashMethod
export type CashMethod = 'alipay' | 'wechat'

export const OrderStatus = { open: 0, paid: 1, failed: 2, expired: 3 } as const
export type OrderStatus = (typeof OrderStatus)[keyof typeof OrderStatus]

/** Everything that has a price is ordered in the same way; lists of orders ask for one of them. */
export const OrderKind = { recharge: 0, vip: 1, prettyNumber: 2, teamSize: 3, taskCard: 4, mall: 5 } as const
export type OrderKind = (typeof OrderKind)[keyof typeof OrderKind]

/** What the phone hands to WeChat. */
export interface WeChatPayRequest {
  appId: string
  partnerId: string
  prepayId: string
  packageValue: string
  nonceStr: string
  /** Seconds. */
  timeStamp: number
  sign: string
}

/** How the phone pays an order. */
export type PayParams = { orderString: string } | WeChatPayRequest

/** What every call answers that orders something. With Pevo it is paid already. */
export interface PlacedOrder {
  orderId: string
  merchantOrderNo: string
  paymentMethod: PayMethod
}

/** Of every call that orders something. Who pays has seen this price, in cents or in Pevo, and pays no other. */
export interface Payable<Method extends PayMethod = PayMethod> {
  paymentMethod: Method
  price: number
}

/** What the payer decides at the cashier; `ticket` is the order string or the prepay id. */
export interface Payment {
  ticket: string
  outcome: 'paid' | 'cancelled' | 'failed'
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/pay/config'(): { alipay: boolean; wechat: boolean; apple: false }
    /** An order that waits for money. */
    'POST /api/pay/start'(input: { orderId: string }): PayParams
    'GET /api/coin/order/:orderId'(): { status: OrderStatus }
    'GET /api/vip/order/:orderId'(): { status: OrderStatus }
    'GET /api/pretty/order/:orderId'(): { status: OrderStatus }
    /** For the page on which the payer decides. */
    'GET /api/pay/cashier'(input: Pick<Payment, 'ticket'>): { title: string; cents: number; status: OrderStatus }
    'POST /api/pay/cashier'(payment: Payment): Pick<Payment, 'ticket'> & { status: OrderStatus }
  }
}
