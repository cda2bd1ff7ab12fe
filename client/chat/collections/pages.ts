import type { Message } from '#im/sdk/types.ts'
import { definePage } from '#ui/navigation.tsx'

/** What the account has collected from its chats. For a chat that is open, one can be picked: the page closes with it. */
export const favouritesPage = definePage<{ isPicking?: boolean }, Message>('favourites', () => import(`./favourites-page.tsx`), { answers: true })
