import { definePage } from '#ui/navigation.tsx'

export const requestsPage = definePage('requests', () => import(`./requests-page.tsx`))
