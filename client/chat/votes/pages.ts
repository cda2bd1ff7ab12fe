import { definePage } from '#ui/navigation.tsx'

export const votePage = definePage<{ voteId: string }>('vote', () => import(`./vote-page.tsx`))

/** Closes with true when the vote has begun. */
export const newVotePage = definePage<{ teamId: string }, boolean>('new-vote', () => import(`./new-vote-page.tsx`), { answers: true })
