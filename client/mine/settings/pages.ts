import { definePage } from '#ui/navigation.tsx'

export const settingsPage = definePage('settings', () => import(`./settings-page.tsx`))
