import type { ListPage, PageQuery } from './pages.ts'

export const announcementLimits = { title: 128, content: 5000 } as const

/** A notice to all members of a team, written by its owner or a manager. */
export interface Announcement {
  id: string
  teamId: string
  title: string
  content: string
  publisherAccount: string
  publisherNickname: string
  /** ISO times. */
  createTime: string
  updateTime: string
}

export type AnnouncementDraft = Pick<Announcement, 'title' | 'content'>

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Newest first. */
    'GET /api/team/:teamId/announcements'(query: PageQuery): ListPage<Announcement>
    'POST /api/team/:teamId/announcements'(draft: AnnouncementDraft): Announcement
    'PUT /api/team/:teamId/announcements/:id'(draft: AnnouncementDraft): Announcement
    'DELETE /api/team/:teamId/announcements/:id'(): void
  }
}
