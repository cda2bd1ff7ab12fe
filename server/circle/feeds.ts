import type { SelectQueryBuilder } from 'kysely'
import { z } from 'zod'
import type { CirclePage, PositionQuery } from '#common/circle.ts'
import type { Tables } from '#server/core/database.ts'
import { isSeenBy, isWantedBy } from './seeing.ts'
import { type Sight, showPosts } from './show.ts'
import type { MarkKind, PostRow } from './tables.ts'

/** A query brings numbers as text. */
export const Position = z.object({
  after: z
    .string()
    .regex(/^\d{1,15}$/)
    .optional(),
  size: z.coerce.number().int().min(1).max(50).optional(),
})
export const usualSize = 20

type Posts = SelectQueryBuilder<Tables, 'posts', PostRow>

async function pageOf(sight: Sight, posts: Posts, { after, size = usualSize }: PositionQuery): Promise<CirclePage> {
  let query = posts.orderBy('posts.id', 'desc').limit(size + 1)
  if (after) query = query.where('posts.id', '<', Number(after))
  const rows = await query.execute()
  const shown = rows.slice(0, size)
  return { list: await showPosts(sight, shown), next: nextOf(rows, size) }
}

/** One more was asked for than fits on the page. */
export const nextOf = (rows: readonly { id: number }[], size: number) => (rows.length > size ? String(rows[size - 1]?.id) : undefined)

const seen = ({ db, account }: Sight) => db.selectFrom('posts').selectAll('posts').where(isSeenBy(account))

/** What everybody is recommended: all that was published for everybody, the newest first. */
export function squareFeed(sight: Sight, query: PositionQuery): Promise<CirclePage> {
  return pageOf(sight, seen(sight).where('visibility', '=', 'SQUARE').where(isWantedBy(sight.account)), query)
}

/** With one's own. */
export function friendsFeed(sight: Sight, query: PositionQuery): Promise<CirclePage> {
  const posts = seen(sight)
    .where('visibility', 'in', ['SQUARE', 'FRIENDS'])
    .where(isWantedBy(sight.account))
    .where(({ eb, or, selectFrom }) =>
      or([
        eb('posts.authorId', '=', sight.account),
        eb('posts.authorId', 'in', selectFrom('friends').select('friendId').where('friends.accountId', '=', sight.account)),
      ]),
    )
  return pageOf(sight, posts, query)
}

export function topicFeed(sight: Sight, topicId: string, query: PositionQuery): Promise<CirclePage> {
  const posts = seen(sight).where('topicId', '=', topicId).where('visibility', '=', 'SQUARE').where(isWantedBy(sight.account))
  return pageOf(sight, posts, query)
}

/** Somebody's own page: the account itself sees there also what nobody else does. */
export function feedOf(sight: Sight, authorId: string, query: PositionQuery): Promise<CirclePage> {
  return pageOf(sight, seen(sight).where('authorId', '=', authorId), query)
}

/** What the account has liked, or kept. */
export function markedPosts(sight: Sight, kind: MarkKind, query: PositionQuery): Promise<CirclePage> {
  const marked = sight.db.selectFrom('postMarks').select('postId').where('accountId', '=', sight.account).where('kind', '=', kind)
  return pageOf(sight, seen(sight).where('posts.id', 'in', marked), query)
}

/** What it does not want to see among others. */
export function dislikedPosts(sight: Sight, query: PositionQuery): Promise<CirclePage> {
  const disliked = sight.db.selectFrom('postDislikes').select('postId').where('accountId', '=', sight.account)
  return pageOf(sight, seen(sight).where('posts.id', 'in', disliked), query)
}

/** Of those that the account may still see. */
export async function postsByIds(sight: Sight, ids: readonly number[]) {
  const rows = ids.length > 0 ? await seen(sight).where('posts.id', 'in', ids).execute() : []
  return new Map((await showPosts(sight, rows)).map(post => [Number(post.id), post]))
}
