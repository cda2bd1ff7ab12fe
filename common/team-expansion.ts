import type { Payable, PlacedOrder } from './cashier.ts'

/** So many members a team can have, once somebody has paid for it. */
export interface ExpansionTier {
  id: string
  memberCap: number
  cents: number
  /** Before a discount. */
  originalCents?: number
  tag?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/group-expand/tiers'(): { tiers: ExpansionTier[] }
    /** Any member can pay for it, and not with Pevo. */
    'POST /api/group-expand/order/create'(input: { tierCode: string; teamId: string } & Payable): PlacedOrder
  }
}
