import { definePage } from '#ui/navigation.tsx'

export const stealthPage = definePage('stealth', () => import(`./stealth-page.tsx`))
