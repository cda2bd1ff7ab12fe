import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** A picture of a chat, with the ids of the messages on it. Only the messages count as evidence, since a picture can be forged. */
export interface Screenshot {
  file: File
  messageIds: readonly string[]
}

/** `openPage` resolves to the ids of the chosen messages. */
export const chooseMessagesPage = definePage<{ conversationId: ConversationId; chosen: readonly string[] }, string[]>(
  'choose-messages',
  () => import(`./choose-messages-page.tsx`),
  { hasResult: true },
)
export const screenshotsPage = definePage<{ conversationId: ConversationId; most: number }, Screenshot[]>(
  'screenshots',
  () => import(`./screenshots-page.tsx`),
  { hasResult: true },
)
