import type { OrderKind, OrderStatus, PayMethod, PaymentChoice, PlacedOrder } from './cashier.ts'
import type { Asset } from './ledger.ts'
import type { ListPage, PageQuery } from './pages.ts'

/** An amount of the app's coins for sale. */
export interface CoinTier {
  id: string
  coins: number
  cents: number
  tag?: string
}

/** One change of an account's balance. */
export interface AssetRecord {
  recordId: string
  title: string
  /** Negative: spent. */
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
  /** In coins if paid with the app's coins, else in cents. */
  amount: number
  /** The refunded part of `amount`. */
  givenBack: number
  createTime: string
  payTime?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/coin/tiers'(): { tiers: CoinTier[]; coinRate: number }
    /** Buys coins, which can only be paid with money. */
    'POST /api/coin/recharge'(input: { tierCode: string } & PaymentChoice): PlacedOrder
    'GET /api/coin/records'(query: PageQuery): ListPage<AssetRecord>
    /** All changes of the balance, with their reasons. */
    'GET /api/user/asset-ledgers'(query: PageQuery & { assetType: Asset }): ListPage<AssetRecord>
    'GET /api/account/recharge-orders'(query: PageQuery & { bizType: OrderKind }): ListPage<OrderRecord> & { total: number }
  }
}
