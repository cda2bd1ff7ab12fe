import { definePage } from '#ui/navigation.tsx'

/** Settings for alerts and push notifications. */
export const notificationsPage = definePage('notifications', () => import(`./notifications-page.tsx`))
