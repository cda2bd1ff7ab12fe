import type { Reader } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'

/** A friendship has two rows: each side has its own alias and extension. */
interface FriendRow {
  accountId: string
  friendId: string
  alias: string
  extension: string
  createdAt: number
  updatedAt: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    friends: FriendRow
  }
}

export const friendTables: Migrations = {
  friends: db =>
    createTable(
      db,
      'friends',
      { accountId: 'text', friendId: 'text', alias: 'text', extension: 'text', createdAt: 'number', updatedAt: 'number' },
      { key: ['accountId', 'friendId'] },
    ),
}

export async function areFriends(db: Reader, accountId: string, other: string): Promise<boolean> {
  return (await friendIdsAmong(db, accountId, [other])).length > 0
}

export async function friendIdsAmong(db: Reader, accountId: string, others: readonly string[]): Promise<string[]> {
  if (others.length === 0) return []
  const rows = await db.selectFrom('friends').select('friendId').where('accountId', '=', accountId).where('friendId', 'in', others).execute()
  return rows.map(row => row.friendId)
}

export async function friendIdsOf(db: Reader, accountId: string): Promise<string[]> {
  const rows = await db.selectFrom('friends').select('friendId').where('accountId', '=', accountId).execute()
  return rows.map(row => row.friendId)
}

/** Returns the name under which the account knows another one: its alias for it, or else the other account's own name. */
export async function nameFor(db: Reader, accountId: string, other: string): Promise<string> {
  const row = await db
    .selectFrom('users')
    .leftJoin('friends', join => join.onRef('friends.friendId', '=', 'users.id').on('friends.accountId', '=', accountId))
    .select(['users.name', 'friends.alias'])
    .where('users.id', '=', other)
    .executeTakeFirst()
  return row?.alias || row?.name || other
}
