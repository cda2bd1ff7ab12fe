import { type ColumnBuilderCallback, type ColumnDataType, type Expression, type Kysely, sql } from 'kysely'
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
type Column = AddedColumn | 'text' | 'number' | { goesWith: string } | typeof autoId | typeof ownId
type AddedColumn = 'text?' | 'number?' | { default: string | number }

interface Indexes {
  indexes?: Record<string, readonly string[]>
  unique?: Record<string, readonly string[]>
}

interface Shape extends Indexes {
  /** Of tables without an id of their own. */
  key?: readonly string[]
  /** The rows lie in the order of their key: what is read together is stored together. */
  clustered?: boolean
}

/**
 * Written out in full, since a table is made the same way for ever: what today's code calls its columns may change.
 * What an earlier version has made already stays.
 */
export async function createTable(db: Schema, name: string, columns: Record<string, Column>, shape: Shape = {}): Promise<void> {
  const { key = [], clustered = false } = shape
  let table = db.schema.createTable(name).ifNotExists()
  for (const [column, kind] of Object.entries(columns)) table = addColumn(table, db.kind, column, kind)
  if (key.length > 0) table = table.addPrimaryKeyConstraint(`${name}Key`, [...key] as never)
  // PostgreSQL has no such tables.
  if (clustered && db.kind === 'embedded') table = table.modifyEnd(sql`without rowid`)
  await table.execute()
  await createIndexes(db, name, shape)
}

/** For a table that an earlier version has made: its rows get the default, or nothing. */
export async function addColumns(db: Schema, name: string, columns: Record<string, AddedColumn>, shape: Indexes = {}): Promise<void> {
  // One at a time, since the embedded database takes no more.
  for (const [column, kind] of Object.entries(columns)) await addColumn(db.schema.alterTable(name), db.kind, column, kind).execute()
  await createIndexes(db, name, shape)
}

async function createIndexes(db: Schema, table: string, { indexes = {}, unique = {} }: Indexes): Promise<void> {
  const index = (name: string) => db.schema.createIndex(name).ifNotExists().on(table)
  for (const [name, on] of Object.entries(indexes))
    await index(name)
      .columns([...on])
      .execute()
  for (const [name, on] of Object.entries(unique))
    await index(name)
      .unique()
      .columns([...on])
      .execute()
}

/** Only `integer` makes it the place of the row in the embedded database; elsewhere that ends at two thousand million. */
const idType = { embedded: 'integer', postgres: 'bigint' } as const

/** Texts sort by their characters everywhere, not by the language of the machine that made the database. */
const textType = { embedded: 'text', postgres: sql`text collate "C"` } as const

/** A table that is being made, or changed. */
interface Table<Next> {
  addColumn(name: string, type: ColumnDataType | Expression<unknown>, build?: ColumnBuilderCallback): Next
}

function addColumn<Next>(table: Table<Next>, database: DatabaseKind, name: string, kind: Column): Next {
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
