import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

interface OfTeam {
  conversationId: ConversationId
}

export const membersPage = definePage<OfTeam>('team-members', () => import(`./members-page.tsx`))

/** Lets the owner of a team appoint and remove managers. */
export const managersPage = definePage<OfTeam>('team-managers', () => import(`./managers-page.tsx`))
