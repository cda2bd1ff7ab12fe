import { definePage } from '#ui/navigation.tsx'

/** Finds a team by its number. */
export const joinTeamPage = definePage('join-team', () => import(`./join-team-page.tsx`))

/** What a team shows to those who are not in it. */
export const teamPage = definePage<{ teamId: string }>('team', () => import(`./team-page.tsx`))
