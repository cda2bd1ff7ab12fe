import type { Announcement } from '#common/announcements.ts'
import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

interface OfTeam {
  conversationId: ConversationId
}

export const announcementsPage = definePage<OfTeam>('announcements', () => import(`./announcements-page.tsx`))

/** Without an announcement, the newest one. */
export const announcementPage = definePage<OfTeam & { announcement?: Announcement }>('announcement', () => import(`./announcement-page.tsx`))

/** Changes this announcement, or publishes a new one; closes with true when that is done. */
export const announcementEditorPage = definePage<OfTeam & { announcement?: Announcement }, boolean>(
  'announcement-editor',
  () => import(`./editor-page.tsx`),
  { answers: true },
)
