import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

export const chatSettingsPage = definePage<{ conversationId: ConversationId }>('chat-settings', () => import(`./chat-settings-page.tsx`))
