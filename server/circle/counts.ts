import type { Tx } from '#server/core/database.ts'
import type { PostRow } from './tables.ts'

type Count = keyof Pick<PostRow, 'likeCount' | 'favoriteCount' | 'commentCount' | 'shareCount'>

/** Adds to the count in SQL, so that changes at the same moment all count. */
export async function addToCount(tx: Tx, postId: number, count: Count, step: number): Promise<void> {
  await tx
    .updateTable('posts')
    .set(({ eb }) => ({ [count]: eb(count, '+', step) }))
    .where('id', '=', postId)
    .execute()
}
