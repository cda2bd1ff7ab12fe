import { definePage } from '#ui/navigation.tsx'

export const scannerPage = definePage('scanner', () => import(`./scanner-page.tsx`))
