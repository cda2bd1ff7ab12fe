import { definePage } from '#ui/navigation.tsx'

export const addFriendPage = definePage('add-friend', () => import(`./add-friend-page.tsx`))
