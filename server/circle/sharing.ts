import { readOwnFile } from '#common/files.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { sceneOf } from '#server/files/addresses.ts'
import type { NewMessage } from '#server/im/messages.ts'
import { addToCount } from './counts.ts'
import { requireSeenPost } from './seeing.ts'
import { rowNumber } from './tables.ts'

const refuseShare = () => refuse(['这条动态不能转发', 'This post cannot be shared'])

/** Somebody sent its card into chats. */
export async function countShare(tx: Tx, account: string, postId: string): Promise<void> {
  const { id, forbidShare, authorId } = await requireSeenPost(tx, account, postId)
  if (forbidShare && authorId !== account) refuseShare()
  await addToCount(tx, id, 'shareCount', 1)
}

/** What its author keeps out of chats comes into none, as a card or as a picture; only the author may send it. */
export async function checkShare(tx: Tx, { senderId, attachment }: NewMessage): Promise<void> {
  const { type, data, url } = readRecord(attachment)
  const file = readOwnFile(url)?.slice('/files/'.length)
  const kept = () => tx.selectFrom('posts').select('posts.id').where('forbidShare', '=', 1).where('authorId', '!=', senderId)
  if (type === 'circle_share') {
    const id = rowNumber(readText(readRecord(data).postId))
    if (await kept().where('posts.id', '=', id).executeTakeFirst()) refuseShare()
  }
  if (file && sceneOf(file) === 'circle') {
    const ofOwner = kept().innerJoin('files', 'files.ownerId', 'posts.authorId').where('files.key', '=', file)
    if (await ofOwner.where('posts.media', 'like', `%${file}%`).executeTakeFirst()) refuseShare()
  }
}
