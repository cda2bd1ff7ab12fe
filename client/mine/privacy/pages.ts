import { definePage } from '#ui/navigation.tsx'

/** Who may find, add and reach the account. */
export const privacyPage = definePage('privacy', () => import(`./privacy-page.tsx`))
