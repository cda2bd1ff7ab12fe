import { sql } from 'kysely'
import type { AuditStatus, CommentPerm, Visibility } from '#common/circle.ts'
import type { NoticeType } from '#common/circle-comments.ts'
import type { Defaulted } from '#server/core/database.ts'
import { addColumns, autoId, createTable, type Migrations } from '#server/core/tables.ts'

/** For ids that come from outside: 0, which no row has, for whatever is no number. */
export function rowNumber(id: string): number {
  return /^\d{1,15}$/.test(id) ? Number(id) : 0
}

export interface PostRow {
  id: number
  authorId: string
  content: string
  /** JSON of `CircleMedia`, in order. */
  media: string
  topicId: string | null
  teamId: string | null
  visibility: Visibility
  commentPerm: CommentPerm
  forbidDownload: 0 | 1
  forbidShare: 0 | 1
  /** JSON: accounts. */
  mentions: string
  likeCount: number
  favoriteCount: number
  /** With replies. */
  commentCount: number
  shareCount: number
  status: (typeof AuditStatus)[keyof typeof AuditStatus]
  /** Why the operator has taken it out of everybody's sight. */
  rejectReason: string
  createdAt: number
}

export type MarkKind = 'like' | 'favorite'

interface PostMarkRow {
  id: number
  postId: number
  accountId: string
  kind: MarkKind
}

/** Stays when the post is gone. */
interface PostDislikeRow {
  id: number
  postId: number
  accountId: string
  createdAt: number
}

export interface CommentRow {
  id: number
  postId: number
  /** The comment on the post under which this one is an answer; `null` for such a one itself. */
  threadId: number | null
  /** Which one it answers. */
  replyTo: number | null
  /** Who wrote that one, which may be gone. */
  replyToAccount: string | null
  authorId: string
  content: string
  stickerId: string | null
  createdAt: number
}

export interface CircleNoticeRow {
  id: number
  accountId: string
  actorId: string
  type: NoticeType
  postId: number
  commentId: number | null
  refCommentId: number | null
  isRead: 0 | 1
  createdAt: number
}

/** Whoever has ever posted: among many friends, it tells at once who said something lately. */
interface PostAuthorRow {
  accountId: string
  /** Number of the last post, also when that is gone by now. */
  newestPost: number
  /** Number of the first one, also when that is gone by now; 0 for who began long ago. */
  firstPost: number
  /** When the last one was published: "2026-03-07" in China; and how many were on that day, also those that are gone. */
  day: string
  postsThatDay: number
}

/** How much is said about a topic. */
interface TopicCountRow {
  topicId: string
  posts: number
  people: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    posts: Defaulted<PostRow, 'id' | 'likeCount' | 'favoriteCount' | 'commentCount' | 'shareCount' | 'status' | 'rejectReason'>
    postMarks: Defaulted<PostMarkRow, 'id'>
    postDislikes: Defaulted<PostDislikeRow, 'id'>
    comments: Defaulted<CommentRow, 'id'>
    circleNotices: Defaulted<CircleNoticeRow, 'id' | 'isRead'>
    topicCounts: TopicCountRow
    postAuthors: PostAuthorRow
  }
}

export const circleTables: Migrations = {
  circle: async db => {
    await createTable(
      db,
      'posts',
      {
        id: autoId,
        authorId: 'text',
        content: 'text',
        media: 'text',
        topicId: 'text?',
        teamId: 'text?',
        visibility: 'text',
        commentPerm: 'text',
        forbidDownload: 'number',
        forbidShare: 'number',
        mentions: 'text',
        likeCount: { default: 0 },
        favoriteCount: { default: 0 },
        commentCount: { default: 0 },
        shareCount: { default: 0 },
        status: { default: '2' },
        rejectReason: { default: '' },
        createdAt: 'number',
      },
      {
        indexes: {
          postsByVisibility: ['visibility', 'id'],
          postsByAuthor: ['authorId', 'id'],
          postsByTopic: ['topicId', 'id'],
          postsByTopicAndAuthor: ['topicId', 'authorId'],
        },
      },
    )
    const ofPost = { goesWith: 'posts.id' }
    await createTable(
      db,
      'postMarks',
      { id: autoId, postId: ofPost, accountId: 'text', kind: 'text' },
      { unique: { postMarksOnce: ['postId', 'accountId', 'kind'] }, indexes: { postMarksByAccount: ['accountId', 'kind', 'id'] } },
    )
    await createTable(
      db,
      'postDislikes',
      { id: autoId, postId: 'number', accountId: 'text', createdAt: 'number' },
      { unique: { postDislikesOnce: ['accountId', 'postId'] }, indexes: { postDislikesByAccount: ['accountId', 'id'] } },
    )
    await createTable(
      db,
      'comments',
      {
        id: autoId,
        postId: ofPost,
        threadId: 'number?',
        replyTo: 'number?',
        authorId: 'text',
        content: 'text',
        stickerId: 'text?',
        createdAt: 'number',
      },
      { indexes: { commentsByThread: ['postId', 'threadId', 'id'], commentsByAuthor: ['authorId'] } },
    )
    await createTable(
      db,
      'circleNotices',
      {
        id: autoId,
        accountId: 'text',
        actorId: 'text',
        type: 'text',
        postId: ofPost,
        commentId: 'number?',
        refCommentId: 'number?',
        isRead: { default: 0 },
        createdAt: 'number',
      },
      { indexes: { circleNoticesByAccount: ['accountId', 'id'], circleNoticesUnread: ['accountId', 'isRead'], circleNoticesByPost: ['postId'] } },
    )
    await createTable(db, 'topicCounts', { topicId: 'text', posts: 'number', people: 'number' }, { key: ['topicId'] })
  },
  // Only earlier versions write it, as with comments.
  'drafts of posts': db => addColumns(db, 'posts', { draftId: 'text?' }),
  'circle with many people': async db => {
    await createTable(db, 'postAuthors', { accountId: 'text', newestPost: 'number' }, { key: ['accountId'], clustered: true })
    await sql`insert into "postAuthors" select "authorId", max(id) from posts group by "authorId"`.execute(db)
    await db.schema.createIndex('circleNoticesByActor').on('circleNotices').columns(['postId', 'actorId']).execute()
    await db.schema.dropIndex('circleNoticesByPost').execute()
  },
  'topics without rejected posts': async db => {
    await sql`delete from "topicCounts"`.execute(db)
    await sql`insert into "topicCounts" ("topicId", posts, people)
      select "topicId", count(*), count(distinct "authorId") from posts
      where "topicId" is not null and visibility = 'SQUARE' and status = '2' group by "topicId"`.execute(db)
  },
  'posts of a day': db => addColumns(db, 'postAuthors', { firstPost: { default: 0 }, day: { default: '' }, postsThatDay: { default: 0 } }),
  'drafts of comments': db => addColumns(db, 'comments', { draftId: 'text?' }),
  'whom comments answer': async db => {
    await addColumns(db, 'comments', { replyToAccount: 'text?' })
    await sql`update comments set "replyToAccount" = (select "authorId" from comments as answered where answered.id = comments."replyTo")
      where "replyTo" is not null`.execute(db)
  },
  // Lists of them go by the posts.
  'marked posts in order': async db => {
    await db.schema.createIndex('postMarksInOrder').on('postMarks').columns(['accountId', 'kind', 'postId']).execute()
    await db.schema.dropIndex('postMarksByAccount').execute()
  },
}
