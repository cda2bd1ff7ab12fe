import { CallEnd, callLimits } from '#common/calls.ts'
import type { App } from '#server/core/app.ts'
import type { Database } from '#server/core/database.ts'
import { changeCall, inTurn } from './changes.ts'
import { leave } from './rules.ts'

const keptFor = 3600_000

/** Ends what rings too long, and takes out who has lost the connection and does not come back. */
export async function endOverdue(app: App): Promise<void> {
  const { db, devices } = app
  const now = db.now()
  const members = await db.read
    .selectFrom('callMembers')
    .innerJoin('calls', 'calls.id', 'callMembers.callId')
    .select(['callId', 'accountId', 'state', 'lostAt', 'startedAt'])
    .where('state', '!=', 'left')
    .execute()
  for (const { callId, accountId, state, lostAt, startedAt } of members) {
    const isHere = state === 'joined' && [...devices.of(accountId)].some(device => device.callId === callId)
    const isLate = state === 'invited' ? startedAt <= now - callLimits.ringsFor : !isHere && lostAt > 0 && lostAt <= now - callLimits.lostFor
    if (isLate) {
      await inTurn(db, tx =>
        changeCall(tx, callId, call => {
          const member = call.members.find(other => other.accountId === accountId)
          if (member?.state === state) leave(call, member, state === 'invited' ? CallEnd.timeOut : CallEnd.disconnected, tx.now)
        }),
      )
    } else if (state === 'joined' && isHere === lostAt > 0) {
      await db.write(tx =>
        tx
          .updateTable('callMembers')
          .set({ lostAt: isHere ? 0 : tx.now })
          .where('callId', '=', callId)
          .where('accountId', '=', accountId)
          .execute(),
      )
    }
  }
}

export async function forgetEnded(db: Database): Promise<void> {
  await db.write(async tx => {
    const ids = tx
      .selectFrom('calls')
      .select('id')
      .where('endedAt', '>', 0)
      .where('endedAt', '<=', tx.now - keptFor)
    await tx.deleteFrom('callMembers').where('callId', 'in', ids).execute()
    await tx
      .deleteFrom('calls')
      .where('endedAt', '>', 0)
      .where('endedAt', '<=', tx.now - keptFor)
      .execute()
  })
}
