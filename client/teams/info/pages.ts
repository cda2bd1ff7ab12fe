import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

export const teamInfoPage = definePage<{ conversationId: ConversationId }>('team-info', () => import(`./team-info-page.tsx`))
