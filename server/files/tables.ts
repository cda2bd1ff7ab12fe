import { createTable, type Migrations } from '#server/core/tables.ts'

/** One row for each file that arrived whole; without a row a file is not served. */
export interface FileRow {
  /** `scene/yyyymm/random.ext`, also its place on the disk. */
  key: string
  /** Told by its first bytes, never by its name. */
  type: string
  size: number
  /** "" for those who could not sign in, and for what belongs to a report. */
  ownerId: string
  createdAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    files: FileRow
  }
}

export const fileTables: Migrations = {
  files: db =>
    createTable(
      db,
      'files',
      { key: 'text', type: 'text', size: 'number', ownerId: 'text', createdAt: 'number' },
      { key: ['key'], indexes: { filesByOwner: ['ownerId'] } },
    ),
}
