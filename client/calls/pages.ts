import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** Closes with the members of the team who are to be called. */
export const calleesPage = definePage<{ conversationId: ConversationId }, readonly string[]>('callees', () => import(`./callees-page.tsx`), {
  answers: true,
})
