import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** For the owner and managers. */
export const permissionsPage = definePage<{ conversationId: ConversationId }>('team-permissions', () => import(`./permissions-page.tsx`))
