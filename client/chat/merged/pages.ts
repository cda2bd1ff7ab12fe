import { definePage } from '#ui/navigation.tsx'

/** The messages that were forwarded together as one. */
export const mergedPage = definePage<{ url: string; md5: string }>('merged', () => import(`./merged-page.tsx`))
