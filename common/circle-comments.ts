import type { User } from './im/records.ts'
import type { ListPage, PositionQuery } from './pages.ts'

export interface CircleComment {
  id: string
  postId: string
  author: User
  content: string
  stickerId?: string
  stickerUrl?: string
  /** Which one it answers, and whom. */
  replyToCommentId?: string
  replyTo?: User
  createTime: string
  /** Of a comment on the post itself: the first that were answered below it, and the one that somebody came for. */
  replies: CircleComment[]
  /** After which the others come, if there are more. */
  nextReplies?: string
}

export type NoticeType = 'MENTION' | 'LIKE' | 'COMMENT' | 'REPLY' | 'FAVORITE'

/** Somebody did something with a post or comment of the account, or named it. */
export interface CircleNotice {
  id: string
  notifyType: NoticeType
  readStatus: 0 | 1
  actor: User
  postId: string
  /** How the post begins; "" when it has only pictures. */
  postContentSnippet: string
  commentId?: string
  /** The comment that was answered. */
  refCommentId?: string
  /** How the comment itself begins; "" when it has only a sticker. */
  contentSnippet?: string
  createTime: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Oldest first. `total` counts replies too. `focus`: a comment that somebody came for; its thread comes first if it is not on this page. */
    'GET /api/circle/posts/:postId/comments'(query: PositionQuery & { focus?: string }): ListPage<CircleComment> & { total: number }
    'GET /api/circle/comments/:commentId/replies'(query: PositionQuery): ListPage<CircleComment>
    'POST /api/circle/comments'(comment: { postId: string; content: string; stickerId?: string; replyToCommentId?: string }): CircleComment
    /** With everything that was answered below it. */
    'DELETE /api/circle/comments/:commentId'(): { removed: number }
    'GET /api/circle/notifications'(query: PositionQuery): ListPage<CircleNotice> & { unreadCount: number }
    'GET /api/circle/notifications/unread-count'(): { unreadCount: number }
    'POST /api/circle/notifications/:id/read'(): void
    'POST /api/circle/notifications/read-all'(): void
  }
}
