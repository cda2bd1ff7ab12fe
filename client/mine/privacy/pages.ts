import { definePage } from '#ui/navigation.tsx'

/** Settings for who may find, add and call the person. */
export const privacyPage = definePage('privacy', () => import(`./privacy-page.tsx`))
