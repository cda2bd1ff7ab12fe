import type { Announcement } from '#common/announcements.ts'
import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'

interface OfTeam {
  conversationId: ConversationId
}

export const announcementsPage = definePage<OfTeam>('announcements', () => import(`./announcements-page.tsx`))

/** Shows one announcement, by default the newest. */
export const announcementPage = definePage<OfTeam & { announcement?: Announcement }>('announcement', () => import(`./announcement-page.tsx`))

export const newAnnouncementPage = definePage<OfTeam>('new-announcement', () => import(`./editor-page.tsx`))

/** `openPage` resolves to `true` if the announcement was changed. */
export const changeAnnouncementPage = definePage<OfTeam & { announcement: Announcement }, boolean>(
  'change-announcement',
  () => import(`./editor-page.tsx`),
  { hasResult: true },
)
