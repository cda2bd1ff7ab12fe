import { definePage } from '#ui/navigation.tsx'

export const votePage = definePage<{ voteId: string }>('vote', () => import(`./vote-page.tsx`))

export const newVotePage = definePage<{ teamId: string }>('new-vote', () => import(`./new-vote-page.tsx`))
