import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

interface OfTeam {
  conversationId: ConversationId
}

export const membersPage = definePage<OfTeam>('team-members', () => import(`./members-page.tsx`))

/** For the owner. */
export const managersPage = definePage<OfTeam>('team-managers', () => import(`./managers-page.tsx`))
