import { definePage } from '#ui/navigation.tsx'

/** Sends the same text to many friends, each in their own chat. */
export const broadcastPage = definePage('broadcast', () => import(`./broadcast-page.tsx`))
