import type { MallOrder } from '#common/mall.ts'
import { definePage } from '#ui/navigation.tsx'

export const afterSalesPage = definePage('after-sales', () => import(`./after-sales-page.tsx`))
export const afterSalePage = definePage<{ afterSaleId: string }>('after-sale', () => import(`./after-sale-page.tsx`))
/** For orders with pieces that can be refunded. */
export const askBackPage = definePage<{ order: MallOrder }>('ask-back', () => import(`./ask-back-page.tsx`))
