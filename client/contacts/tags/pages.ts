import { definePage } from '#ui/navigation.tsx'

/** Edits the person's own tags. */
export const tagsPage = definePage('tags', () => import(`./tags-page.tsx`))
