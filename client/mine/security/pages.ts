import { definePage } from '#ui/navigation.tsx'

/** The account's password, and its end. */
export const securityPage = definePage('security', () => import(`./security-page.tsx`))
