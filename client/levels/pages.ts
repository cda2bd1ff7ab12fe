import { definePage } from '#ui/navigation.tsx'

export const levelPage = definePage('level', () => import(`./level-page.tsx`))
export const rankingPage = definePage('ranking', () => import(`./ranking-page.tsx`))
