import type { Friend } from '#common/im/records.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { areFriends } from '#server/people/friendships.ts'
import { shownColumns, showUser } from '#server/people/users.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** `applicant` has sent the request, `recipient` has accepted it. */
    friendshipMade: { applicant: string; recipient: string }
    friendshipEnded: { accountId: string; friendId: string }
  }
}

/** Reads friendships and profiles in one query, because an account may have thousands of friends. */
export async function friendsOf(db: Reader, accountId: string, now: number, only?: string): Promise<Friend[]> {
  const friendships = db
    .selectFrom('friends')
    .select(['friendId', 'alias', 'extension as ownExtension', 'createdAt as since', 'updatedAt as changedAt'])
    .where('accountId', '=', accountId)
    .$if(only !== undefined, query => query.where('friendId', '=', only ?? ''))
  const rows = await db
    .selectFrom('users')
    .innerJoin(friendships.as('friendship'), 'friendId', 'id')
    .select([...shownColumns, 'alias', 'ownExtension', 'since', 'changedAt'])
    .orderBy('friendId')
    .execute()
  return rows.map(row => ({
    accountId: row.id,
    alias: row.alias,
    serverExtension: row.ownExtension,
    createTime: row.since,
    updateTime: row.changedAt,
    userProfile: showUser(row, { as: 'friend', now }),
  }))
}

/** Makes the accounts friends. Has no effect if they are friends already. */
export async function makeFriends(tx: Tx, applicant: string, recipient: string): Promise<void> {
  if (await areFriends(tx, applicant, recipient)) return
  for (const [accountId, friendId] of [
    [applicant, recipient],
    [recipient, applicant],
  ] as const) {
    const row = { accountId, friendId, alias: '', extension: '', createdAt: tx.now, updatedAt: tx.now }
    await tx.insertInto('friends').values(row).execute()
    for (const friend of await friendsOf(tx, accountId, tx.now, friendId)) await tx.deliver(accountId, 'onFriendAdded', { friend })
  }
  await tx.emit('friendshipMade', { applicant, recipient })
}

/** Ends the friendship for both accounts. Has no effect if they are not friends. */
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

/** Changes an account's notes about a friend, and notifies only its own devices. Returns false if the accounts are not friends. */
export async function changeFriendNotes(
  tx: Tx,
  accountId: string,
  friendId: string,
  change: { alias?: string; extension?: string },
): Promise<boolean> {
  const rows = await tx
    .updateTable('friends')
    .set({ ...change, updatedAt: tx.now })
    .where('accountId', '=', accountId)
    .where('friendId', '=', friendId)
    .returningAll()
    .execute()
  for (const friend of await friendsOf(tx, accountId, tx.now, friendId)) await tx.deliver(accountId, 'onFriendInfoChanged', { friend })
  return rows.length > 0
}
