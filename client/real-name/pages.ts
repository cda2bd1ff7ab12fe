import { definePage } from '#ui/navigation.tsx'

/** `openPage` resolves to `true` once the real name is verified. */
export const realNamePage = definePage<Record<never, never>, boolean>('real-name', () => import(`./real-name-page.tsx`), { hasResult: true })
