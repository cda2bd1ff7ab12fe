import type { Reader } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'
import { statement } from '#server/core/statement.ts'

interface BlockRow {
  accountId: string
  blockedId: string
  at: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    blocks: BlockRow
  }
}

export const blockTables: NonNullable<Module['migrations']> = {
  blocks: async db => {
    await db.schema
      .createTable('blocks')
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('blockedId', 'text', column => column.notNull())
      .addColumn('at', 'bigint', column => column.notNull())
      .addPrimaryKeyConstraint('blocksKey', ['accountId', 'blockedId'])
      .execute()
  },
}

const findBlock = statement<{ by: string; account: string }>()((db, value) =>
  db.selectFrom('blocks').select('at').where('accountId', '=', value('by')).where('blockedId', '=', value('account')),
)

export async function isBlocked(db: Reader, by: string, account: string): Promise<boolean> {
  return (await findBlock(db, { by, account })).length > 0
}
