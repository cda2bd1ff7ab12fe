import { definePage } from '#ui/navigation.tsx'

/** One text to many friends, each in their own chat. */
export const broadcastPage = definePage('broadcast', () => import(`./broadcast-page.tsx`))
