import { definePage } from '#ui/navigation.tsx'

/** How the person is told of new messages. */
export const notificationsPage = definePage('notifications', () => import(`./notifications-page.tsx`))
