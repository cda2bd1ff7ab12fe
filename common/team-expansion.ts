import type { PaymentChoice, PlacedOrder } from './cashier.ts'

/** A larger maximum number of members, which a team can buy. */
export interface ExpansionTier {
  id: string
  memberCap: number
  cents: number
  /** Price before a discount. */
  originalCents?: number
  tag?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/group-expand/tiers'(): { tiers: ExpansionTier[] }
    /** Any member can pay, but only with money, not with the app's coins. */
    'POST /api/group-expand/order/create'(input: { tierCode: string; teamId: string } & PaymentChoice): PlacedOrder
  }
}
