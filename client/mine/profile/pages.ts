import { definePage } from '#ui/navigation.tsx'

/** One's own, to be changed. */
export const profilePage = definePage('profile', () => import(`./profile-page.tsx`))
