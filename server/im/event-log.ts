import { type Kysely, sql } from 'kysely'
import { imLimits } from '#common/im/limits.ts'
import type { ImEvent } from '#common/im/operations.ts'
import type { App } from '#server/core/app.ts'
import { clustered, type Database, type Reader, type Tx } from '#server/core/database.ts'
import type { Device } from '#server/core/devices.ts'
import type { Module } from '#server/core/module.ts'
import { statement } from '#server/core/statement.ts'
import { showMessage } from './tables.ts'
import { takesPart } from './visibility.ts'

interface EventRow {
  accountId: string
  /** Counts from 1 for each account, without gaps. */
  seq: number
  event: ImEvent
  /** JSON; a new message is not repeated here. */
  data: string | null
  messageId: number | null
  /** The account's count after the message. */
  unread: number | null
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
        .addColumn('data', 'text')
        .addColumn('messageId', 'integer')
        .addColumn('unread', 'integer')
        .addColumn('at', 'bigint', column => column.notNull())
        .addPrimaryKeyConstraint('eventsKey', ['accountId', 'seq'])
        .modifyEnd(clustered)
        .execute()
    },
  },
  start(app: App) {
    app.jobs.every(3600_000, 'forget old events', () => forgetOldEvents(app.db, app.clock.now() - imLimits.eventLogKept))
  },
}

const frameOf = (seq: number, event: ImEvent, json: string) => `{"seq":${seq},"event":"${event}","data":${json}}`
const messageFrameOf = (seq: number, messageJson: string, unread: number) =>
  frameOf(seq, 'onReceiveMessages', `{"messages":[${messageJson}],"unreadCount":${unread}}`)

const insertEvent = statement<{ accountId: string; event: ImEvent; data: string; at: number }>()((db, value) =>
  db
    .insertInto('events')
    .values({
      accountId: value('accountId'),
      seq: sql`(select coalesce(max(seq), 0) + 1 from events where "accountId" = ${value('accountId')})`,
      event: value('event'),
      data: value('data'),
      at: value('at'),
    })
    .returning('seq'),
)

/** Numbers the event in the log of each account; their devices get it after the commit. */
export async function deliverTo(tx: Tx, accounts: readonly string[], event: ImEvent, data: unknown): Promise<void> {
  const json = JSON.stringify(data)
  for (const accountId of accounts) {
    const [row] = await insertEvent(tx, { accountId, event, data: json, at: tx.now })
    tx.afterCommit(() => {
      const connected = tx.devices.of(accountId)
      if (connected.size === 0) return
      const frame = frameOf(row?.seq ?? 0, event, json)
      for (const device of connected) device.send(frame)
    })
  }
}

const insertMessageEvents = statement<{ chat: string; messageId: number; at: number }>()((db, value) =>
  db
    .insertInto('events')
    .columns(['accountId', 'seq', 'event', 'messageId', 'unread', 'at'])
    .expression(
      db
        .selectFrom('conversations')
        .select([
          'accountId',
          sql<number>`(select coalesce(max(seq), 0) + 1 from events where events."accountId" = conversations."accountId")`.as('seq'),
          sql.lit('onReceiveMessages').as('event'),
          value('messageId').as('messageId'),
          'unread',
          value('at').as('at'),
        ])
        .where('chat', '=', value('chat'))
        .where('listed', '=', 1)
        .where(takesPart),
    )
    .returning(['accountId', 'seq', 'unread']),
)

/**
 * Tells everybody in whose list the chat stands. The device that sent the message hears of it
 * through its reply instead, which takes the returned number of the event.
 */
export async function deliverMessage(
  tx: Tx,
  message: { chat: string; id: number; senderId: string; json: string },
  sentBy?: Device,
): Promise<number | undefined> {
  const events = await insertMessageEvents(tx, { chat: message.chat, messageId: message.id, at: tx.now })
  tx.afterCommit(() => {
    for (const { accountId, seq, unread } of events) {
      const connected = tx.devices.of(accountId)
      if (connected.size === 0 || (connected.size === 1 && sentBy && connected.has(sentBy))) continue
      const frame = messageFrameOf(seq, message.json, unread ?? 0)
      for (const device of connected) if (device !== sentBy) device.send(frame)
    }
  })
  return events.find(event => event.accountId === message.senderId)?.seq
}

/** More than this is loaded anew sooner than it is told one by one. */
const mostMissed = 5000

/** What a device missed, as frames; `undefined` when it has to load everything anew. */
export async function eventsAfter(db: Reader, accountId: string, lastSeq: number): Promise<{ newest: number; frames: string[] | undefined }> {
  const ends = await db
    .selectFrom('events')
    .select(({ fn }) => [fn.min('seq').as('oldest'), fn.max('seq').as('newest')])
    .where('accountId', '=', accountId)
    .executeTakeFirstOrThrow()
  const newest = ends.newest ?? 0
  if (lastSeq > newest || lastSeq < (ends.oldest ?? 1) - 1 || newest - lastSeq > mostMissed) return { newest, frames: undefined }
  const rows = await db.selectFrom('events').selectAll().where('accountId', '=', accountId).where('seq', '>', lastSeq).orderBy('seq').execute()
  const messages = await messagesById(
    db,
    rows.flatMap(row => row.messageId ?? []),
  )
  const frames = rows.map(row => {
    if (row.data !== null) return frameOf(row.seq, row.event, row.data)
    return messageFrameOf(row.seq, messages.get(row.messageId ?? 0) ?? '', row.unread ?? 0)
  })
  return { newest, frames }
}

async function messagesById(db: Reader, ids: readonly number[]): Promise<Map<number, string>> {
  const found = new Map<number, string>()
  for (let start = 0; start < ids.length; start += 500) {
    const rows = await db
      .selectFrom('messages')
      .selectAll()
      .where('id', 'in', ids.slice(start, start + 500))
      .execute()
    for (const row of rows) found.set(row.id, JSON.stringify(showMessage(row)))
  }
  return found
}

/** Account by account, so that no other write waits long. The newest event stays, since the numbering goes on from it. */
async function forgetOldEvents(db: Database, before: number): Promise<void> {
  for (let last = ''; ; ) {
    const next = await db.read.selectFrom('events').select('accountId').where('accountId', '>', last).orderBy('accountId').limit(1).executeTakeFirst()
    if (!next) return
    const { accountId } = next
    await db.write(async tx => {
      await tx
        .deleteFrom('events')
        .where('accountId', '=', accountId)
        .where('at', '<', before)
        .where('seq', '<', eb =>
          eb
            .selectFrom('events')
            .select(({ fn }) => fn.max('seq').as('newest'))
            .where('accountId', '=', accountId),
        )
        .execute()
    })
    last = accountId
  }
}
