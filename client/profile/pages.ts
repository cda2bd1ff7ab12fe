import { definePage } from '#ui/navigation.tsx'

/** Edits the person's own profile. */
export const profilePage = definePage('profile', () => import(`./profile-page.tsx`))
