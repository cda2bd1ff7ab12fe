import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

export const teamExpansionPage = definePage<{ conversationId: ConversationId }>('team-expansion', () => import(`./team-expansion-page.tsx`))
