import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** The pinned messages of a chat. */
export const pinsPage = definePage<{ conversationId: ConversationId }>('pins', () => import(`./pins-page.tsx`))
