import { definePage } from '#ui/navigation.tsx'

/** Searches the friends and teams that the person already has. `addFriendPage` finds new people. */
export const findPage = definePage('find', () => import(`./find-page.tsx`))
