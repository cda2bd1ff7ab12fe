import { deletedPostCard, postCardOf } from '#common/circle.ts'
import type { SentMessage } from '#common/im/records.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Database, Reader, Tx } from '#server/core/database.ts'
import { changeMessage } from '#server/im/changes.ts'
import { readContextOf, showPost } from './show.ts'
import { rowNumber } from './tables.ts'
import { findPublishedPost } from './visibility.ts'

/** Returns the id of the post that the message shows as a card, or "". */
export function sharedPostOf({ attachment }: Pick<SentMessage, 'attachment'>): string {
  const { type, data } = readRecord(attachment)
  return type === 'circle_share' ? readText(readRecord(data).postId) : ''
}

/** Locks the cards of a post, which are messages that show it. Otherwise, `markCards` could miss a card that is being sent. */
export const lockCards = (tx: Tx, postId: number): Promise<void> | void => tx.lock(`cards of post ${postId}`)

/** Stores which post a message shows. */
export async function keepCard(tx: Tx, message: SentMessage): Promise<void> {
  const postId = rowNumber(sharedPostOf(message))
  if (postId)
    await tx
      .insertInto('sharedPosts')
      .values({ messageId: Number(message.messageServerId), postId })
      .execute()
}

const mark = (tx: Tx) => tx.updateTable('sharedPosts').set({ isDue: 1 })

/** Marks the messages that show a post, so that `updateCards` updates them. Called when the post is deleted or reviewed. */
export async function markCards(tx: Tx, postId: number): Promise<void> {
  await lockCards(tx, postId)
  await mark(tx).where('postId', '=', postId).execute()
}

/** Like `markCards`, for all posts of an account. Called before the posts are deleted. */
export async function markCardsOf(tx: Tx, authorId: string): Promise<void> {
  await mark(tx)
    .where('postId', 'in', tx.selectFrom('posts').select('id').where('authorId', '=', authorId))
    .execute()
}

/** Updates the cards that `markCards` has marked: clears those of deleted and rejected posts, and restores accepted ones. */
export async function updateCards(db: Database): Promise<void> {
  const due = (reader: Reader) => reader.selectFrom('sharedPosts').selectAll().where('isDue', '=', 1)
  for (const { messageId } of await due(db.read).execute()) {
    await db.write(async tx => {
      const row = await due(tx).where('messageId', '=', messageId).executeTakeFirst()
      if (!row) return
      const post = await findPublishedPost(tx, row.postId)
      const attachment = post ? postCardOf(await showPost(readContextOf(tx, post.authorId), post)) : deletedPostCard
      await changeMessage(tx, String(messageId), () => ({ attachment }))
      await tx.updateTable('sharedPosts').set({ isDue: 0 }).where('messageId', '=', messageId).execute()
    })
  }
}
