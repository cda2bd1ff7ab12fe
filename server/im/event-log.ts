import { type Kysely, sql } from 'kysely'
import { imLimits } from '#common/im/limits.ts'
import type { ImEvent } from '#common/im/operations.ts'
import type { App } from '#server/core/app.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import type { Devices } from '#server/core/devices.ts'
import type { Module } from '#server/core/module.ts'

interface EventRow {
  accountId: string
  /** Counts from 1 for each account, without gaps. */
  seq: number
  event: ImEvent
  /** JSON. */
  data: string
  at: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    events: EventRow
  }
}

export const eventLog: Module = {
  migrations: {
    'event log': async (db: Kysely<unknown>) => {
      await db.schema
        .createTable('events')
        .addColumn('accountId', 'text', column => column.notNull())
        .addColumn('seq', 'integer', column => column.notNull())
        .addColumn('event', 'text', column => column.notNull())
        .addColumn('data', 'text', column => column.notNull())
        .addColumn('at', 'bigint', column => column.notNull())
        .addPrimaryKeyConstraint('eventsKey', ['accountId', 'seq'])
        .execute()
    },
  },
  start(app: App) {
    app.jobs.every(3600_000, 'forget old events', () => app.db.write(forgetOldEvents))
  },
}

const frameOf = (seq: number, event: ImEvent, json: string) => `{"seq":${seq},"event":"${event}","data":${json}}`

/** Numbers the event in the account's log; its devices get it after the commit. */
export async function deliverTo(devices: Devices, tx: Tx, accountId: string, event: ImEvent, data: unknown): Promise<void> {
  const json = JSON.stringify(data)
  const { seq } = await tx
    .insertInto('events')
    .values({ accountId, seq: sql`(select coalesce(max(seq), 0) + 1 from events where "accountId" = ${accountId})`, event, data: json, at: tx.now })
    .returning('seq')
    .executeTakeFirstOrThrow()
  tx.afterCommit(() => {
    const connected = devices.of(accountId)
    if (connected.size === 0) return
    const frame = frameOf(seq, event, json)
    for (const device of connected) device.send(frame)
  })
}

/** What a device missed, as frames; `undefined` when the log no longer reaches back that far. */
export async function eventsAfter(db: Reader, accountId: string, lastSeq: number): Promise<{ newest: number; frames: string[] | undefined }> {
  const ends = await db
    .selectFrom('events')
    .select(({ fn }) => [fn.min('seq').as('oldest'), fn.max('seq').as('newest')])
    .where('accountId', '=', accountId)
    .executeTakeFirstOrThrow()
  const newest = ends.newest ?? 0
  if (lastSeq > newest || lastSeq < (ends.oldest ?? 1) - 1) return { newest, frames: undefined }
  const rows = await db.selectFrom('events').selectAll().where('accountId', '=', accountId).where('seq', '>', lastSeq).orderBy('seq').execute()
  return { newest, frames: rows.map(row => frameOf(row.seq, row.event, row.data)) }
}

/** The newest event of each account stays, since the numbering goes on from it. */
async function forgetOldEvents(tx: Tx): Promise<void> {
  await tx
    .deleteFrom('events')
    .where('at', '<', tx.now - imLimits.eventLogKept)
    .where('seq', '<', eb =>
      eb
        .selectFrom('events as later')
        .select(({ fn }) => fn.max('later.seq').as('newest'))
        .whereRef('later.accountId', '=', 'events.accountId'),
    )
    .execute()
}
