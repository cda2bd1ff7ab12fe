import type { PaymentChoice, PlacedOrder } from './cashier.ts'

export interface VipInfo {
  isVip: boolean
  /** Local time in China, see `chinaTime`. */
  expireTime?: string
  /** Rounded up. 0: no VIP. */
  daysRemaining: number
}

/** A VIP membership for sale. */
export interface VipPackage {
  id: string
  name: string
  cents: number
  tag?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/vip/info'(): VipInfo
    'GET /api/vip/packages'(): { packages: VipPackage[] }
    'POST /api/vip/order/create'(input: { packageCode: string } & PaymentChoice): PlacedOrder
  }
}
