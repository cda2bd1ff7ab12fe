import { definePage } from '#ui/navigation.tsx'

export const welcomeMessagePage = definePage('welcome-message', () => import(`./welcome-message-page.tsx`))
