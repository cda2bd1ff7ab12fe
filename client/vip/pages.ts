import { definePage } from '#ui/navigation.tsx'

export const vipPage = definePage('vip', () => import(`./vip-page.tsx`))
