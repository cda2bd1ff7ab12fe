import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { tellProfile } from '#server/users/profile.ts'
import type { AccountStatus } from '#server/users/tables.ts'
import { endSessions } from './end-sessions.ts'

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** The account is gone for good: what belongs to it goes too. */
    accountCancelled: { accountId: string }
  }
}

const waits = 7 * 24 * 3600_000

/** Until the time is up, a sign-in can take it back. */
export function askCancellation(app: App, accountId: string): Promise<void> {
  return app.db.write(async tx => {
    await tx.updateTable('users').set({ cancelAskedAt: tx.now }).where('id', '=', accountId).execute()
    await endSessions(app, tx, accountId, () => true, 'cancelled')
  })
}

export function withdrawCancellation(app: App, accountId: string): Promise<void> {
  return app.db.write(async tx => {
    const { numUpdatedRows } = await tx
      .updateTable('users')
      .set({ cancelAskedAt: null })
      .where('id', '=', accountId)
      .where('cancelAskedAt', 'is not', null)
      .executeTakeFirstOrThrow()
    if (numUpdatedRows === 0n) refuse('没有待处理的注销申请')
  })
}

export async function carryOutCancellations(app: App, tx: Tx): Promise<void> {
  const due = await tx
    .selectFrom('users')
    .select('id')
    .where('cancelAskedAt', '<=', tx.now - waits)
    .execute()
  for (const { id } of due) {
    await endSessions(app, tx, id, () => true, 'sessionEnded')
    await tx
      .updateTable('users')
      .set({ ...nobody, updatedAt: tx.now })
      .where('id', '=', id)
      .execute()
    await tellProfile(tx, id)
    await tx.emit('accountCancelled', { accountId: id })
  }
}

/** What is left of a cancelled account: others still see its name beside old messages. */
const nobody = {
  phone: null,
  passwordHash: '',
  name: '已注销用户',
  avatar: '',
  sign: '',
  gender: 0,
  email: '',
  birthday: '',
  extension: '{}',
  status: 3 as AccountStatus,
  vipUntil: null,
  cancelAskedAt: null,
} as const
