import type { MallOrderStatus } from '#common/mall.ts'
import { definePage } from '#ui/navigation.tsx'

export const mallPage = definePage('mall', () => import(`./home/mall-page.tsx`))
export const productPage = definePage<{ productId: string }>('product', () => import(`./products/product-page.tsx`))
export const checkoutPage = definePage<{ productId: string; skuId: string; qty: number }>('checkout', () => import(`./checkout/checkout-page.tsx`))
export const mallOrdersPage = definePage<{ status?: MallOrderStatus }>('mall-orders', () => import(`./orders/mall-orders-page.tsx`))
export const mallOrderPage = definePage<{ orderId: string }>('mall-order', () => import(`./orders/mall-order-page.tsx`))
