import type { KickReason } from '#common/accounts.ts'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import type { Session } from '#server/core/sessions.ts'

/** Ends the chosen sessions of the account; their connected devices are told why. */
export async function endSessions(app: App, tx: Tx, accountId: string, which: (session: Session) => boolean, reason: KickReason): Promise<void> {
  const sessions = await tx.selectFrom('sessions').select(['id', 'accountId', 'deviceId', 'deviceKind']).where('accountId', '=', accountId).execute()
  const ended = new Set(sessions.filter(which).map(session => session.id))
  if (ended.size === 0) return
  await tx
    .deleteFrom('sessions')
    .where('id', 'in', [...ended])
    .execute()
  tx.afterCommit(() => app.devices.displace(accountId, session => ended.has(session.id), reason))
}

export async function forgetExpiredSessions(tx: Tx): Promise<void> {
  await tx.deleteFrom('sessions').where('expiresAt', '<=', tx.now).execute()
}
