import { definePage } from '#ui/navigation.tsx'

/** The messages in a merged history. */
export const mergedPage = definePage<{ url: string; md5: string }>('merged', () => import(`./merged-page.tsx`))
