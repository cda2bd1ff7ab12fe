import type { Readable } from 'node:stream'
import { day } from '#common/durations.ts'
import { mostParts } from '#common/files.ts'
import { refusals } from '#common/refusals.ts'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { findFile, receive, storeFile } from './store.ts'

/** A stretch of a large file that is on its way: after a lost network only the last stretch is sent again. */
interface PartRow {
  /** `parts/owner/name`: whoever sends it names it. */
  key: string
  createdAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    fileParts: PartRow
  }
}

export const partTables: Migrations = {
  fileParts: db => createTable(db, 'fileParts', { key: 'text', createdAt: 'number' }, { key: ['key'], indexes: { filePartsByTime: ['createdAt'] } }),
}

const keptFor = day
const forgottenAtOnce = 1000

/** Whoever has no session sends pictures of an appeal, which need no parts. */
function keyOf(ownerId: string, name: string): string {
  return ownerId && /^[\w-]{8,40}$/.test(name) ? `parts/${ownerId}/${name}` : refuse(refusals.badRequest)
}

export async function storePart(app: App, ownerId: string, name: string, content: Readable): Promise<void> {
  const key = keyOf(ownerId, name)
  // Its row comes first, so that what a power cut leaves is found.
  await app.db.write(tx =>
    tx
      .insertInto('fileParts')
      .values({ key, createdAt: tx.now })
      .onConflict(conflict => conflict.doNothing())
      .execute(),
  )
  await receive(app, key, ownerId, 'message', content)
}

/** They become the file, in this order. */
export async function joinParts(app: App, key: string, ownerId: string, names: readonly string[]): Promise<void> {
  if (names.length > mostParts || new Set(names).size < names.length) refuse(refusals.badRequest)
  // The answer may have been lost.
  if (await findFile(app.db.read, key)) return
  const parts = names.map(name => keyOf(ownerId, name))
  const content = async function* () {
    for (const part of parts) yield* app.files.read(part)
  }
  const size = await storeFile(app, key, ownerId, content())
  const gone = await app.db.write(tx => forget(app, tx, parts))
  // Unless another file is made of the same ones at this moment.
  if (gone === parts.length) app.limits.countStored(ownerId, -size)
}

/** Of uploads that nobody has finished: a few at a time, so that others write in between. */
export async function forgetOldParts(app: App): Promise<void> {
  const forgetSome = async (tx: Tx) => {
    const old = tx
      .selectFrom('fileParts')
      .select('key')
      .where('createdAt', '<', tx.now - keptFor)
    const keys = (await old.limit(forgottenAtOnce).execute()).map(({ key }) => key)
    return forget(app, tx, keys)
  }
  while ((await app.db.write(forgetSome)) === forgottenAtOnce);
}

/** Answers how many there were. */
async function forget(app: App, tx: Tx, keys: readonly string[]): Promise<number> {
  if (keys.length === 0) return 0
  const gone = await tx.deleteFrom('fileParts').where('key', 'in', keys).returning('key').execute()
  tx.afterCommit(() => {
    for (const key of keys) app.files.remove(key).catch(error => app.log.error({ err: error, key }, 'a removed part is still there'))
  })
  return gone.length
}
