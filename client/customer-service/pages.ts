import { definePage } from '#ui/navigation.tsx'

export const customerServicePage = definePage('customer-service', () => import(`./customer-service-page.tsx`))
