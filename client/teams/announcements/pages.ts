import type { Announcement } from '#common/announcements.ts'
import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

interface OfTeam {
  conversationId: ConversationId
}

export const announcementsPage = definePage<OfTeam>('announcements', () => import(`./announcements-page.tsx`))

/** Without an announcement, the newest one. */
export const announcementPage = definePage<OfTeam & { announcement?: Announcement }>('announcement', () => import(`./announcement-page.tsx`))

export const newAnnouncementPage = definePage<OfTeam>('new-announcement', () => import(`./editor-page.tsx`))

/** Closes with true when it is changed. */
export const changeAnnouncementPage = definePage<OfTeam & { announcement: Announcement }, boolean>(
  'change-announcement',
  () => import(`./editor-page.tsx`),
  { answers: true },
)
