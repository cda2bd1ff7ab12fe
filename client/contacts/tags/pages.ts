import { definePage } from '#ui/navigation.tsx'

/** One's own, to be changed. */
export const tagsPage = definePage('tags', () => import(`./tags-page.tsx`))
