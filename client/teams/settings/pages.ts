import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

/** `openPage` resolves to `true` if the person has left the team. */
export const teamSettingsPage = definePage<{ conversationId: ConversationId }, boolean>('team-settings', () => import(`./team-settings-page.tsx`), {
  hasResult: true,
})
