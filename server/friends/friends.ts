import type { Friend } from '#common/im/records.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { areFriends, type FriendRow } from '#server/people/friendships.ts'
import { findUsers, showUser } from '#server/people/users.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** `applicant` asked, `recipient` agreed. */
    friendshipMade: { applicant: string; recipient: string }
    friendshipEnded: { accountId: string; friendId: string }
  }
}

export async function friendsOf(db: Reader, accountId: string, now: number): Promise<Friend[]> {
  const rows = await db.selectFrom('friends').selectAll().where('accountId', '=', accountId).orderBy('friendId').execute()
  return showFriends(db, rows, now)
}

async function showFriends(db: Reader, rows: readonly FriendRow[], now: number): Promise<Friend[]> {
  const ids = rows.map(row => row.friendId)
  const users = new Map((await findUsers(db, ids)).map(user => [user.id, user]))
  return rows.flatMap(row => {
    const user = users.get(row.friendId)
    if (!user) return []
    return {
      accountId: row.friendId,
      alias: row.alias,
      serverExtension: row.extension,
      createTime: row.createdAt,
      updateTime: row.updatedAt,
      userProfile: showUser(user, { as: 'friend', now }),
    }
  })
}

/** Both can write to each other at once. Friends already: nothing happens. */
export async function makeFriends(tx: Tx, applicant: string, recipient: string): Promise<void> {
  if (await areFriends(tx, applicant, recipient)) return
  for (const [accountId, friendId] of [
    [applicant, recipient],
    [recipient, applicant],
  ] as const) {
    const row = { accountId, friendId, alias: '', extension: '', createdAt: tx.now, updatedAt: tx.now }
    await tx.insertInto('friends').values(row).execute()
    for (const friend of await showFriends(tx, [row], tx.now)) await tx.deliver(accountId, 'onFriendAdded', { friend })
  }
  await tx.emit('friendshipMade', { applicant, recipient })
}

/** Ends it for both; who are no friends stay so. */
export async function endFriendship(tx: Tx, accountId: string, friendId: string): Promise<void> {
  if (!(await areFriends(tx, accountId, friendId))) return
  for (const [side, other, deletionType] of [
    [accountId, friendId, 1],
    [friendId, accountId, 2],
  ] as const) {
    await tx.deleteFrom('friends').where('accountId', '=', side).where('friendId', '=', other).execute()
    await tx.deliver(side, 'onFriendDeleted', { accountId: other, deletionType })
  }
  await tx.emit('friendshipEnded', { accountId, friendId })
}

/** What one side notes about the other; only its own devices hear of it. False when the two are no friends. */
export async function changeFriend(tx: Tx, accountId: string, friendId: string, change: { alias?: string; extension?: string }): Promise<boolean> {
  const rows = await tx
    .updateTable('friends')
    .set({ ...change, updatedAt: tx.now })
    .where('accountId', '=', accountId)
    .where('friendId', '=', friendId)
    .returningAll()
    .execute()
  for (const friend of await showFriends(tx, rows, tx.now)) await tx.deliver(accountId, 'onFriendInfoChanged', { friend })
  return rows.length > 0
}
