import type { Readable } from 'node:stream'
import { refusals } from '#common/refusals.ts'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { receive, storeFile, takeBytes } from './store.ts'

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

const keptFor = 24 * 3600_000
const mostParts = 100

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
  const size = await receive(app, key, 'message', content)
  try {
    takeBytes(app, ownerId, size)
  } catch (error) {
    await app.db.write(tx => forget(app, tx, [key]))
    throw error
  }
}

/** They become the file, in this order. Each only once: its bytes were counted once. */
export async function joinParts(app: App, key: string, ownerId: string, names: readonly string[]): Promise<void> {
  if (names.length > mostParts || new Set(names).size < names.length) refuse(refusals.badRequest)
  const parts = names.map(name => keyOf(ownerId, name))
  const content = async function* () {
    for (const part of parts) yield* app.files.read(part)
  }
  await storeFile(app, key, ownerId, content(), { isCounted: true })
  await app.db.write(tx => forget(app, tx, parts))
}

/** Of uploads that nobody has finished. */
export async function forgetOldParts(app: App, tx: Tx): Promise<void> {
  const old = await tx
    .selectFrom('fileParts')
    .select('key')
    .where('createdAt', '<', tx.now - keptFor)
    .limit(1000)
    .execute()
  await forget(
    app,
    tx,
    old.map(({ key }) => key),
  )
}

async function forget(app: App, tx: Tx, keys: readonly string[]): Promise<void> {
  if (keys.length === 0) return
  await tx.deleteFrom('fileParts').where('key', 'in', keys).execute()
  tx.afterCommit(() => {
    for (const key of keys) app.files.remove(key).catch(error => app.log.error({ err: error, key }, 'a removed part is still there'))
  })
}
