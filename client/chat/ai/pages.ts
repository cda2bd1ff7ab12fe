import { definePage } from '#ui/navigation.tsx'

/** Everything that I talk about with one AI user. */
export const aiTalksPage = definePage<{ accountId: string }>('ai-talks', () => import(`./talks-page.tsx`))
