import type { Message } from '#im/sdk/types.ts'
import { definePage } from '#ui/navigation.tsx'

/** The messages that the user has collected. With `isPicking`, the user chooses one to send, and the page closes with it. */
export const favouritesPage = definePage<{ isPicking?: boolean }, Message>('favourites', () => import(`./favourites-page.tsx`), { hasResult: true })
