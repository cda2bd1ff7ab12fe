import { definePage } from '#ui/navigation.tsx'

export const bubbleShopPage = definePage('bubble-shop', () => import(`./bubble-shop-page.tsx`))
