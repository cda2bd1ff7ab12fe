import type { MallOrder } from '#common/mall.ts'
import { definePage } from '#ui/navigation.tsx'

export const afterSalesPage = definePage('after-sales', () => import(`./after-sales-page.tsx`))
export const afterSalePage = definePage<{ afterSaleId: string }>('after-sale', () => import(`./after-sale-page.tsx`))
/** Requests a refund. At least one piece of the order must still be refundable. */
export const requestRefundPage = definePage<{ order: MallOrder }>('ask-back', () => import(`./request-refund-page.tsx`))
