import { refusals } from '#common/refusals.ts'
import type { Database, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { endSessions } from '#server/core/sessions.ts'
import { tellProfile } from './profile-news.ts'
import { AccountStatus, type Standing } from './standing.ts'
import { findUserByNumber } from './users.ts'

/** Whoever sees the account hears of it. Bought numbers and bans have ways of their own below. */
export async function changeStanding(tx: Tx, accountId: string, change: Partial<Standing>): Promise<void> {
  const { numUpdatedRows } = await tx
    .updateTable('users')
    .set({ ...change, updatedAt: tx.now })
    .where('id', '=', accountId)
    .where('status', '!=', AccountStatus.cancelled)
    .executeTakeFirstOrThrow()
  if (numUpdatedRows === 0n) refuse(refusals.noAccount)
  await tellProfile(tx, accountId)
}

/** From now on, or from the end of what they have already. */
export async function prolongVip(tx: Tx, accountId: string, ms: number): Promise<void> {
  const user = await tx.selectFrom('users').select('vipUntil').where('id', '=', accountId).executeTakeFirst()
  await changeStanding(tx, accountId, { vipUntil: Math.max(tx.now, user?.vipUntil ?? 0) + ms })
}

/** In place of the one that the account had: that is free again. */
export async function givePrettyNumber(tx: Tx, accountId: string, prettyNumber: string, prettyTier: number): Promise<void> {
  const owner = await findUserByNumber(tx, prettyNumber)
  if (owner && owner.id !== accountId) refuse(['这个号码已经有人用了', 'This number belongs to somebody already'])
  await changeStanding(tx, accountId, { prettyNumber, prettyTier })
}

type Ban = Pick<Standing, 'bannedUntil' | 'banReason'> & { status: typeof AccountStatus.frozen | typeof AccountStatus.banned }

/** Signs it out everywhere, until the ban is over. */
export async function closeAccount(tx: Tx, accountId: string, ban: Ban): Promise<void> {
  await changeStanding(tx, accountId, ban)
  await endSessions(tx, accountId, () => true, 'banned')
}

export function reopenAccount(tx: Tx, accountId: string): Promise<void> {
  return changeStanding(tx, accountId, { status: AccountStatus.normal, bannedUntil: 0, banReason: '' })
}

/** Nobody else sees it. A longer silence stays. */
export async function silenceAccount(tx: Tx, accountId: string, silentUntil: number): Promise<void> {
  await tx.updateTable('users').set({ silentUntil }).where('id', '=', accountId).where('silentUntil', '<', silentUntil).execute()
}

const atOnce = 50

/** A few accounts in each write, since each has many who hear of it. */
export async function endWhatIsOver(db: Database): Promise<void> {
  for (let more = true; more; ) {
    more = await db.write(async tx => {
      const ended = await tx.selectFrom('users').select('id').where('vipUntil', '<=', tx.now).limit(atOnce).execute()
      const closed = await tx
        .selectFrom('users')
        .select('id')
        .where('status', 'in', [AccountStatus.frozen, AccountStatus.banned])
        .where('bannedUntil', '<=', tx.now)
        .limit(atOnce)
        .execute()
      for (const { id } of ended) await changeStanding(tx, id, { vipUntil: null })
      for (const { id } of closed) await reopenAccount(tx, id)
      return ended.length === atOnce || closed.length === atOnce
    })
  }
}
