import { definePage } from '#ui/navigation.tsx'

/** The card of any account, one's own included. */
export const userPage = definePage<{ accountId: string }>('user', () => import(`./user-page.tsx`))
