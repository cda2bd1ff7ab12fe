import type { OrderKind, OrderStatus, Payable, PayMethod, PlacedOrder } from './cashier.ts'
import type { Asset } from './ledger.ts'
import type { ListPage, PositionQuery } from './pages.ts'

/** Pevo that can be bought in one go. */
export interface CoinTier {
  id: string
  coins: number
  cents: number
  tag?: string
}

/** One change of what an account has. */
export interface AssetRecord {
  recordId: string
  title: string
  /** Below zero: it was spent. */
  amount: number
  balanceAfter: number
  createTime: string
}

export interface OrderRecord {
  id: string
  title: string
  kind: OrderKind
  method: PayMethod
  status: OrderStatus
  /** In Pevo where they were paid with. */
  amount: number
  /** Of the amount, what came back. */
  givenBack: number
  createTime: string
  payTime?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/coin/tiers'(): { tiers: CoinTier[]; coinRate: number }
    /** Not with Pevo. */
    'POST /api/coin/recharge'(input: { tierCode: string } & Payable): PlacedOrder
    'GET /api/coin/records'(query: PositionQuery): ListPage<AssetRecord>
    /** Every change of Pevo or experience, whoever made it. */
    'GET /api/user/asset-ledgers'(query: PositionQuery & { assetType: Asset }): ListPage<AssetRecord>
    'GET /api/account/recharge-orders'(query: PositionQuery & { bizType: OrderKind }): ListPage<OrderRecord>
  }
}
