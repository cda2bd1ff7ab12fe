import { type CreateTableBuilder, type Kysely, sql } from 'kysely'
import type { DatabaseKind, Reader } from './database.ts'

/** Where tables are made. */
export type Schema = Kysely<unknown> & Pick<Reader, 'kind'>

/** Steps by name, in the order in which they were written; a name that has run on some database never changes. */
export type Migrations = Record<string, (db: Schema) => Promise<void>>

/** A number that the database gives to each new row. */
export const autoId = 'auto id'
/** A number that whoever writes the row gives it. */
export const ownId = 'own id'

/** Only a name that ends in `?` may be null; a default stands where a row says nothing; `goesWith` names the id of another table's row, with which this one ends. */
type Column = 'text' | 'text?' | 'number' | 'number?' | { default: string | number } | { goesWith: string } | typeof autoId | typeof ownId

interface Shape {
  /** Of tables without an id of their own. */
  key?: readonly string[]
  /** The rows lie in the order of their key: what is read together is stored together. */
  clustered?: boolean
  indexes?: Record<string, readonly string[]>
  unique?: Record<string, readonly string[]>
}

/**
 * Written out in full, since a table is made the same way for ever: what today's code calls its columns may change.
 * What an earlier version has made already stays.
 */
export async function createTable(db: Schema, name: string, columns: Record<string, Column>, shape: Shape = {}): Promise<void> {
  const { key = [], clustered = false, indexes = {}, unique = {} } = shape
  let table = db.schema.createTable(name).ifNotExists()
  for (const [column, kind] of Object.entries(columns)) table = addColumn(table, db.kind, column, kind)
  if (key.length > 0) table = table.addPrimaryKeyConstraint(`${name}Key`, [...key] as never)
  // PostgreSQL has no such tables.
  if (clustered && db.kind === 'embedded') table = table.modifyEnd(sql`without rowid`)
  await table.execute()
  const index = (indexName: string) => db.schema.createIndex(indexName).ifNotExists().on(name)
  for (const [indexName, on] of Object.entries(indexes))
    await index(indexName)
      .columns([...on])
      .execute()
  for (const [indexName, on] of Object.entries(unique))
    await index(indexName)
      .unique()
      .columns([...on])
      .execute()
}

/** Only `integer` makes it the place of the row in the embedded database; elsewhere that ends at two thousand million. */
const idType = { embedded: 'integer', postgres: 'bigint' } as const

/** Texts sort by their characters everywhere, not by the language of the machine that made the database. */
const textType = { embedded: 'text', postgres: sql`text collate "C"` } as const

function addColumn(table: CreateTableBuilder<string>, database: DatabaseKind, name: string, kind: Column): CreateTableBuilder<string> {
  if (kind === autoId) {
    return table.addColumn(name, idType[database], column =>
      database === 'embedded' ? column.primaryKey().autoIncrement() : column.primaryKey().generatedByDefaultAsIdentity(),
    )
  }
  if (kind === ownId) return table.addColumn(name, idType[database], column => column.primaryKey())
  if (typeof kind === 'object' && 'goesWith' in kind) {
    return table.addColumn(name, 'bigint', column => column.notNull().references(kind.goesWith).onDelete('cascade'))
  }
  if (typeof kind === 'object') {
    return table.addColumn(name, typeof kind.default === 'string' ? textType[database] : 'bigint', column => column.notNull().defaultTo(kind.default))
  }
  const type = kind.startsWith('text') ? textType[database] : 'bigint'
  return table.addColumn(name, type, column => (kind.endsWith('?') ? column : column.notNull()))
}
