import { definePage } from '#ui/navigation.tsx'

/** Finds friends and teams that one has already; new people are found by `addFriendPage`. */
export const findPage = definePage('find', () => import(`./find-page.tsx`))
