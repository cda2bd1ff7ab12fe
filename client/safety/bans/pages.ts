import { definePage } from '#ui/navigation.tsx'

export const todayBansPage = definePage('today-bans', () => import(`./today-bans-page.tsx`))
