import { type SelectQueryBuilder, sql } from 'kysely'
import { z } from 'zod'
import type { CirclePage, PositionQuery } from '#common/circle.ts'
import type { Tables } from '#server/core/database.ts'
import { statement } from '#server/core/statement.ts'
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
/** As many as a phone can draw at once while the list is scrolled. */
export const usualSize = 10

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

/**
 * With one's own. Looking through all posts would take long for somebody with many friends who seldom say anything. So it
 * begins with the friends who wrote last, and goes back as far as the last of them: there, nobody else has written.
 * What the account does not see is left out in the end, so a page may be short, also in the middle.
 */
export async function friendsFeed(sight: Sight, { after, size = usualSize }: PositionQuery): Promise<CirclePage> {
  const { db, account } = sight
  const before = Number(after ?? Number.MAX_SAFE_INTEGER)
  const most = size + 1
  const friends = (await newestAuthors(db, { account, before, most })).filter(({ newest }) => newest > 0)
  const end = friends[size]?.newest ?? 0
  const isShown = sql`${isSeenBy(account)} and visibility in ('SQUARE', 'FRIENDS') and ${isWantedBy(account)}`
  const rows = await db
    .selectFrom('posts')
    .selectAll()
    .select(sql<0 | 1>`case when ${isShown} then 1 else 0 end`.as('isShown'))
    .where('authorId', 'in', [account, ...friends.map(({ friendId }) => friendId)])
    .where('id', '>=', end)
    .where('id', '<', before)
    // A sum, so that the database goes by the authors, and not through all posts in their order.
    .orderBy(sql`id + 0`, 'desc')
    .limit(most)
    .execute()
  const shown = rows.slice(0, size).filter(row => row.isShown)
  return { list: await showPosts(sight, shown), next: nextOf(rows, size) ?? (end ? String(end) : undefined) }
}

/** Who among the friends has posted before this position, the latest first; 0 for those who have not. */
const newestAuthors = statement<{ account: string; before: number; most: number }>()((db, value) => {
  const earlier = sql<number>`coalesce((select max(posts.id) from posts where posts."authorId" = "friendId" and posts.id < ${value('before')}), 0)`
  return db
    .selectFrom('friends')
    .innerJoin('postAuthors', 'postAuthors.accountId', 'friendId')
    .select('friendId')
    .select(sql<number>`case when "newestPost" < ${value('before')} then "newestPost" else ${earlier} end`.as('newest'))
    .where('friends.accountId', '=', value('account'))
    .orderBy('newest', 'desc')
    .limit(value('most'))
})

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
