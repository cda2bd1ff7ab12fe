import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** A picture of a chat, and the messages on it: only these prove something. */
export interface Screenshot {
  file: File
  messageIds: readonly string[]
}

/** Both close with what was chosen there. */
export const chooseMessagesPage = definePage<{ conversationId: ConversationId; chosen: readonly string[] }, string[]>(
  'choose-messages',
  () => import(`./choose-messages-page.tsx`),
  { answers: true },
)
export const screenshotsPage = definePage<{ conversationId: ConversationId; most: number }, Screenshot[]>(
  'screenshots',
  () => import(`./screenshots-page.tsx`),
  { answers: true },
)
