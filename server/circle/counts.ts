import { sql } from 'kysely'
import type { Reader, Tx } from '#server/core/database.ts'
import type { PostRow } from './tables.ts'
import { isCommentVisibleTo } from './visibility.ts'

type Count = keyof Pick<PostRow, 'likeCount' | 'favoriteCount' | 'commentCount' | 'shareCount'>

/** Adds `step` to a count in SQL, so that no change gets lost when several people react at the same moment. */
export async function addToCount(tx: Tx, postId: number, count: Count, step: number): Promise<void> {
  await tx
    .updateTable('posts')
    .set(({ eb }) => ({ [count]: eb(count, '+', step) }))
    .where('id', '=', postId)
    .execute()
}

/** Posts with more comments show the stored count. It includes hidden comments, but readers do not notice the difference. */
const mostCounted = 50

/** Counts the comments that the account can see on these posts. The returned function finds the count of a post. */
export async function countVisibleComments(
  { db, account }: { db: Reader; account: string },
  posts: readonly PostRow[],
): Promise<(post: PostRow) => number> {
  const counts = new Map(posts.flatMap(({ id, commentCount }) => (commentCount > 0 && commentCount <= mostCounted ? [[id, 0]] : [])))
  if (counts.size === 0) return ({ commentCount }) => commentCount
  const comments = await db
    .selectFrom('comments')
    .innerJoin('posts', 'posts.id', 'comments.postId')
    .select(['comments.id', 'comments.postId', 'comments.threadId'])
    .where('comments.postId', 'in', [...counts.keys()])
    .where(isCommentVisibleTo(account, { authorId: sql.ref('posts.authorId') }))
    .execute()
  const visible = new Set(comments.map(({ id }) => id))
  for (const { postId, threadId } of comments) {
    // Replies to a hidden comment are hidden, too.
    if (threadId === null || visible.has(threadId)) counts.set(postId, (counts.get(postId) ?? 0) + 1)
  }
  return ({ id, commentCount }) => counts.get(id) ?? commentCount
}
