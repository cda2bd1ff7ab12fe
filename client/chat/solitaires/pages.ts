import { definePage } from '#ui/navigation.tsx'

export const newSolitairePage = definePage<{ teamId: string }>('new-solitaire', () => import(`./new-solitaire-page.tsx`))
