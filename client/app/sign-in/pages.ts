import { definePage } from '#ui/navigation.tsx'

export const appealPage = definePage('account-appeal', () => import(`./appeal-page.tsx`))
