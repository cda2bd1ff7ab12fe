import type { User } from '#common/im/records.ts'
import { refusals } from '#common/refusals.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { friendIdsOf } from './friendships.ts'
import { teamMatesOf } from './membership.ts'
import { findUser, showUser, type Viewer } from './users.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** An account's public data has changed. `user`: the new data. `notified`: accounts that listeners must not notify again. */
    profileChanged: { user: User; notified: ReadonlySet<string> }
  }
}

/** Sends a changed profile to the account's devices and friends, even if they are offline, and to team mates who are online. */
export async function notifyOfProfile(tx: Tx, accountId: string): Promise<void> {
  const row = (await findUser(tx, accountId)) ?? refuse(refusals.noAccount)
  const show = (as: Viewer['as']) => showUser(row, { as, now: tx.now })
  const user = show('stranger')
  const friends = await friendIdsOf(tx, accountId)
  await tx.deliver(accountId, 'onUserProfileChanged', { users: [show('self')] })
  await tx.deliver(friends, 'onUserProfileChanged', { users: [show('friend')] })
  const mates = (await teamMatesOf(tx, accountId)).filter(mate => !friends.includes(mate))
  tx.afterCommit(() => {
    for (const mate of mates) tx.devices.sendLive(mate, 'onUserProfileChanged', { users: [user] })
  })
  await tx.emit('profileChanged', { user, notified: new Set([accountId, ...friends, ...mates]) })
}
