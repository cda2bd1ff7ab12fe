import { definePage } from '#ui/navigation.tsx'

/** Closes with true when the name is checked now. */
export const realNamePage = definePage<Record<never, never>, boolean>('real-name', () => import(`./real-name-page.tsx`), { answers: true })
