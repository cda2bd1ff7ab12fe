import type { Defaulted } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'

/** A friendship is two rows, one for each side with what is that side's own. */
export interface FriendRow {
  accountId: string
  friendId: string
  alias: string
  extension: string
  createdAt: number
  updatedAt: number
}

/** A request is two rows, so that each side reads and clears its own list. */
export interface FriendApplicationRow {
  id: number
  /** Whose list the row is in: the applicant or the recipient. */
  accountId: string
  applicantId: string
  recipientId: string
  operatorId: string
  postscript: string
  /** See `ApplicationStatus`. */
  status: 0 | 1 | 2 | 3 | 4
  read: 0 | 1
  at: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    friends: FriendRow
    friendApplications: Defaulted<FriendApplicationRow, 'id'>
  }
}

export const friendTables: NonNullable<Module['migrations']> = {
  friends: async db => {
    await db.schema
      .createTable('friends')
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('friendId', 'text', column => column.notNull())
      .addColumn('alias', 'text', column => column.notNull())
      .addColumn('extension', 'text', column => column.notNull())
      .addColumn('createdAt', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .addPrimaryKeyConstraint('friendsKey', ['accountId', 'friendId'])
      .execute()
    await db.schema
      .createTable('friendApplications')
      .addColumn('id', 'integer', column => column.primaryKey().autoIncrement())
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('applicantId', 'text', column => column.notNull())
      .addColumn('recipientId', 'text', column => column.notNull())
      .addColumn('operatorId', 'text', column => column.notNull())
      .addColumn('postscript', 'text', column => column.notNull())
      .addColumn('status', 'integer', column => column.notNull())
      .addColumn('read', 'integer', column => column.notNull())
      .addColumn('at', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('friendApplicationsByAccount').on('friendApplications').columns(['accountId', 'id']).execute()
    await db.schema.createIndex('friendApplicationsByPair').on('friendApplications').columns(['applicantId', 'recipientId']).execute()
    await db.schema.createIndex('friendApplicationsByAge').on('friendApplications').columns(['status', 'at']).execute()
  },
}
