import { definePage } from '#ui/navigation.tsx'

export const blacklistPage = definePage('blacklist', () => import(`./blacklist-page.tsx`))
