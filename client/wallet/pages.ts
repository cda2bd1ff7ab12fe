import type { CashMethod, OrderKind, Payment } from '#common/cashier.ts'
import type { Asset } from '#common/ledger.ts'
import { definePage } from '#ui/navigation.tsx'

export const walletPage = definePage('wallet', () => import(`./wallet-page.tsx`))
/** Opens with this one; the other lies beside it. */
export const assetRecordsPage = definePage<{ asset: Asset }>('asset-records', () => import(`./asset-records-page.tsx`))
export const orderRecordsPage = definePage<{ kind: OrderKind }>('order-records', () => import(`./order-records-page.tsx`))

/** Closes with what the payer has decided. */
export const cashierPage = definePage<{ method: CashMethod; ticket: string }, Payment['outcome']>(
  'cashier',
  () => import(`./cashier/cashier-page.tsx`),
  {
    answers: true,
  },
)
