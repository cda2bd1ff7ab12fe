import { definePage } from '#ui/navigation.tsx'

/** Lets the owner of a banned team appeal. */
export const banAppealPage = definePage<{ teamId: string; name: string }>('ban-appeal', () => import(`./ban-appeal-page.tsx`))
export const banAppealsPage = definePage('ban-appeals', () => import(`./ban-appeals-page.tsx`))
