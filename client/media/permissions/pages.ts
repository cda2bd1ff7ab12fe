import { definePage } from '#ui/navigation.tsx'

export const permissionsPage = definePage('permissions', () => import(`./permissions-page.tsx`))
