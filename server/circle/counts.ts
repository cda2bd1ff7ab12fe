import type { Tx } from '#server/core/database.ts'
import type { PostRow } from './tables.ts'

type Count = keyof Pick<PostRow, 'likeCount' | 'favoriteCount' | 'commentCount' | 'shareCount'>

/** What several people do at the same moment all counts. */
export async function addToCount(tx: Tx, postId: number, count: Count, step: number): Promise<void> {
  await tx
    .updateTable('posts')
    .set(({ eb }) => ({ [count]: eb(count, '+', step) }))
    .where('id', '=', postId)
    .execute()
}
