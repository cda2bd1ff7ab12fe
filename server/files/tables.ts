import type { Module } from '#server/core/module.ts'

/** One row for each file that arrived whole; without a row a file is not served. */
export interface FileRow {
  /** `scene/yyyymm/random.ext`, also its place on the disk. */
  key: string
  /** Told by its first bytes, never by its name. */
  type: string
  size: number
  /** "" for those who could not sign in. */
  ownerId: string
  createdAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    files: FileRow
  }
}

export const fileTables: NonNullable<Module['migrations']> = {
  files: async db => {
    await db.schema
      .createTable('files')
      .addColumn('key', 'text', column => column.primaryKey())
      .addColumn('type', 'text', column => column.notNull())
      .addColumn('size', 'bigint', column => column.notNull())
      .addColumn('ownerId', 'text', column => column.notNull())
      .addColumn('createdAt', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('filesByOwner').on('files').column('ownerId').execute()
  },
}
