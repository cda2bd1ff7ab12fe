import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

export const pinsPage = definePage<{ conversationId: ConversationId }>('pins', () => import(`./pins-page.tsx`))
