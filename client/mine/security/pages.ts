import { definePage } from '#ui/navigation.tsx'

/** Changes the password, or deletes the account. */
export const securityPage = definePage('security', () => import(`./security-page.tsx`))
