import { z } from 'zod'
import type { Operations } from '#server/im/operations.ts'
import { friendIdsAmong, friendsOf } from './friends.ts'

const Account = z.string().min(1).max(64)
const Accounts = z.object({ accountIds: z.array(Account).max(1000) })

export function friendOperations(on: Operations): void {
  on('getFriendList', undefined, ({ app, db, account }) => friendsOf(db.read, account, app.clock.now()))

  on('checkFriend', Accounts, async ({ db, account, args: { accountIds } }) => {
    const friends = new Set(await friendIdsAmong(db.read, account, accountIds))
    return Object.fromEntries(accountIds.map(id => [id, friends.has(id)]))
  })
}
