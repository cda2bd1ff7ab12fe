import { definePage } from '#ui/navigation.tsx'

/** Finds a team by its number. */
export const joinTeamPage = definePage('join-team', () => import(`./join-team-page.tsx`))

/** The profile of a team, for people who are no members. */
export const teamPage = definePage<{ teamId: string }>('team', () => import(`./team-page.tsx`))
