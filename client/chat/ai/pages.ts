import { definePage } from '#ui/navigation.tsx'

/** The user's conversations with one AI user. */
export const aiTalksPage = definePage<{ accountId: string }>('ai-talks', () => import(`./talks-page.tsx`))
