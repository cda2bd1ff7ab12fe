import { definePage } from '#ui/navigation.tsx'

export const teamListPage = definePage('team-list', () => import(`./team-list-page.tsx`))
