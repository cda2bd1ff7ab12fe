import type { CashMethod, OrderKind, Payment } from '#common/cashier.ts'
import type { Asset } from '#common/ledger.ts'
import { definePage } from '#ui/navigation.tsx'

export const walletPage = definePage('wallet', () => import(`./wallet-page.tsx`))
/** `asset` is the tab that is open first. */
export const assetRecordsPage = definePage<{ asset: Asset }>('asset-records', () => import(`./asset-records-page.tsx`))
export const orderRecordsPage = definePage<{ kind: OrderKind }>('order-records', () => import(`./order-records-page.tsx`))

/** Simulates a payment provider. `openPage` resolves to the outcome that the payer chooses. */
export const cashierPage = definePage<{ method: CashMethod; ticket: string }, Payment['outcome']>(
  'cashier',
  () => import(`./cashier/cashier-page.tsx`),
  {
    hasResult: true,
  },
)
