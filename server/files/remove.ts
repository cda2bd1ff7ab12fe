import { rm } from 'node:fs/promises'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { placeOf } from './store.ts'
import { thumbnailFolder } from './thumbnails.ts'

/** Everything that an account uploaded, except what it sent to others: that is part of their chats too. */
export async function removeFilesOf(app: App, tx: Tx, accountId: string): Promise<void> {
  const gone = await tx.deleteFrom('files').where('ownerId', '=', accountId).where('key', 'not like', 'message/%').returning('key').execute()
  tx.afterCommit(() => {
    for (const place of gone.flatMap(({ key }) => [placeOf(app, key), thumbnailFolder(app, key)])) {
      rm(place, { recursive: true, force: true }).catch(error => app.log.error({ err: error }, 'a removed file is still on the disk'))
    }
  })
}
