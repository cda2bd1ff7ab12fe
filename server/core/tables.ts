import { type CreateTableBuilder, type Kysely, sql } from 'kysely'

/** Steps by name, in the order in which they were written; a name that has run on some database never changes. */
export type Migrations = Record<string, (db: Kysely<unknown>) => Promise<void>>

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
export async function createTable(db: Kysely<unknown>, name: string, columns: Record<string, Column>, shape: Shape = {}): Promise<void> {
  const { key = [], clustered = false, indexes = {}, unique = {} } = shape
  let table = db.schema.createTable(name).ifNotExists()
  for (const [column, kind] of Object.entries(columns)) table = addColumn(table, column, kind)
  if (key.length > 0) table = table.addPrimaryKeyConstraint(`${name}Key`, [...key] as never)
  if (clustered) table = table.modifyEnd(sql`without rowid`)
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

function addColumn(table: CreateTableBuilder<string>, name: string, kind: Column): CreateTableBuilder<string> {
  if (kind === autoId) return table.addColumn(name, 'integer', column => column.primaryKey().autoIncrement())
  if (kind === ownId) return table.addColumn(name, 'integer', column => column.primaryKey())
  if (typeof kind === 'object' && 'goesWith' in kind) {
    return table.addColumn(name, 'bigint', column => column.notNull().references(kind.goesWith).onDelete('cascade'))
  }
  if (typeof kind === 'object') {
    return table.addColumn(name, typeof kind.default === 'string' ? 'text' : 'bigint', column => column.notNull().defaultTo(kind.default))
  }
  const type = kind.startsWith('text') ? 'text' : 'bigint'
  return table.addColumn(name, type, column => (kind.endsWith('?') ? column : column.notNull()))
}
