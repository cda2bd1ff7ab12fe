import { definePage } from '#ui/navigation.tsx'

/** Closes with true when the list has begun. */
export const newSolitairePage = definePage<{ teamId: string }, boolean>('new-solitaire', () => import(`./new-solitaire-page.tsx`), { answers: true })
