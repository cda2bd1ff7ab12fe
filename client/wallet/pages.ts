import type { CashMethod, OrderKind, Payment } from '#common/cashier.ts'
import { definePage } from '#ui/navigation.tsx'

export const walletPage = definePage('wallet', () => import(`./wallet-page.tsx`))
export const orderRecordsPage = definePage<{ kind: OrderKind }>('order-records', () => import(`./order-records-page.tsx`))

/** Closes with what the payer has decided. */
export const cashierPage = definePage<{ method: CashMethod; ticket: string }, Payment['outcome']>(
  'cashier',
  () => import(`./cashier/cashier-page.tsx`),
  {
    answers: true,
  },
)
