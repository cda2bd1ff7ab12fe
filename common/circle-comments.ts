import type { User } from './im/records.ts'
import type { ListPage, PageQuery } from './pages.ts'

export interface CircleComment {
  id: string
  postId: string
  author: User
  content: string
  stickerId?: string
  stickerUrl?: string
  /** The comment that this one replies to, and its author. */
  replyToCommentId?: string
  replyTo?: User
  createTime: string
  /** The first replies, plus the one that the request names as `focus`. Empty if this comment is a reply itself. */
  replies: CircleComment[]
  /** Cursor for the next page of replies, if there is one. */
  nextReplies?: string
}

export type NoticeType = 'MENTION' | 'LIKE' | 'COMMENT' | 'REPLY' | 'FAVORITE'

/** Tells an account that somebody has liked, saved or commented on its post, has replied to its comment, or has mentioned it. */
export interface CircleNotice {
  id: string
  notifyType: NoticeType
  readStatus: 0 | 1
  actor: User
  postId: string
  /** Beginning of the post, or "" if it has only pictures. */
  postContentSnippet: string
  commentId?: string
  /** The comment that was replied to. */
  refCommentId?: string
  /** Beginning of the new comment, or "" if it is only a sticker. */
  contentSnippet?: string
  createTime: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /**
     * Oldest first. `total` includes replies. `focus`: id of a comment that must be included. If its thread is not on this page,
     * the thread is added at the top.
     */
    'GET /api/circle/posts/:postId/comments'(query: PageQuery & { focus?: string }): ListPage<CircleComment> & { total: number }
    'GET /api/circle/comments/:commentId/replies'(query: PageQuery): ListPage<CircleComment>
    'POST /api/circle/comments'(comment: { postId: string; content: string; stickerId?: string; replyToCommentId?: string }): CircleComment
    /** Deletes the replies as well. `removed` is the number of deleted comments. */
    'DELETE /api/circle/comments/:commentId'(): { removed: number }
    'GET /api/circle/notifications'(query: PageQuery): ListPage<CircleNotice> & { unreadCount: number }
    'GET /api/circle/notifications/unread-count'(): { unreadCount: number }
    'POST /api/circle/notifications/:id/read'(): void
    'POST /api/circle/notifications/read-all'(): void
  }
}
