import { type SelectQueryBuilder, sql } from 'kysely'
import { chinaOffset } from '#common/china-time.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import {
  type Bond,
  countSharedDay,
  dayLength,
  dayStart,
  nextSilenceNoticeAt,
  progressNoticeOf,
  type SpiritNotice,
  type SpiritRules,
  silenceNoticeOf,
  spiritNoticeText,
} from '#common/spirit/days.ts'
import type { SpiritAction } from '#common/spirit/growth.ts'
import type { SpiritConfig, SpiritLook, SpiritMark } from '#common/spirit/records.ts'
import type { Reader, Tables, Tx } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { p2pChat } from '#server/im/chats.ts'
import { isByDevice, storeMessage } from '#server/im/messages.ts'
import { isBlocked } from '#server/people/blocks.ts'
import { areFriends } from '#server/people/friendships.ts'
import { AccountStatus } from '#server/people/standing.ts'
import { showPair } from './showing.ts'

/** Two people who are or were friends, and the spirit (a pet) that they raise together. */
interface SpiritPairRow extends Bond {
  /** Key of their chat. */
  chat: string
  firstId: string
  secondId: string
  /** Messages from this time on are not counted yet. */
  countedUpTo: number
  /** When the chat gets the next notice that the friends have not written for days. Null if none is planned. */
  dueAt: number | null
  look: SpiritLook
  name: string
  adoptedBy: string
  adoptedAt: number
  /** Counts of each friend's actions with the spirit (their pet), as JSON: an `ActionCounts` by account id. */
  care: string
}

/** How often one of the friends has touched, played with or renamed the spirit (their pet) on a day. */
export type ActionCounts = { day: number } & Record<SpiritAction | 'RENAME', number>

declare module '#server/core/database.ts' {
  interface Tables {
    spiritPairs: SpiritPairRow
  }
}

export const pairTables: Migrations = {
  'spirit pairs': db =>
    createTable(
      db,
      'spiritPairs',
      {
        chat: 'text',
        firstId: 'text',
        secondId: 'text',
        countedUpTo: 'number',
        chatDays: 'number',
        lastTogether: 'number',
        waitsSince: 'number',
        frozenSince: 'number?',
        dueAt: 'number?',
        exp: 'number?',
        look: 'text',
        name: 'text',
        adoptedBy: 'text',
        adoptedAt: 'number',
        care: 'text',
      },
      { key: ['chat'], indexes: { spiritPairsOfFirst: ['firstId'], spiritPairsOfSecond: ['secondId'], spiritPairsByDue: ['dueAt'] } },
    ),
  'frozen spirits': async db => {
    await sql`update "spiritPairs" set "frozenSince" = ${Date.now()}, "dueAt" = null where "frozenSince" is null and (
      exists (select 1 from blocks where "accountId" = "firstId" and "blockedId" = "secondId" or "accountId" = "secondId" and "blockedId" = "firstId")
      or exists (select 1 from users where id in ("firstId", "secondId") and status != 0))`.execute(db)
  },
}

/** The stored pair, updated with the messages since it was stored. */
export interface Pair extends SpiritPairRow {
  /** The accounts that have written today. */
  spokeToday: readonly string[]
  /** A notice to write into the chat, such as that the friends can adopt a spirit now. */
  notice?: SpiritNotice
}

/** Creates the row for two friends who have not written to each other yet. */
export function newPair(one: string, other: string, today: number): SpiritPairRow {
  const [firstId, secondId] = one < other ? [one, other] : [other, one]
  return {
    chat: p2pChat(one, other).key,
    firstId,
    secondId,
    countedUpTo: today,
    chatDays: 0,
    lastTogether: 0,
    waitsSince: 0,
    frozenSince: null,
    dueAt: null,
    exp: null,
    look: 'bubble',
    name: '',
    adoptedBy: '',
    adoptedAt: 0,
    care: '{}',
  }
}

type Pairs = SelectQueryBuilder<Tables, 'spiritPairs', SpiritPairRow>

export async function findPair(db: Reader, accountId: string, peerAccount: string, rules: SpiritRules, now: number): Promise<Pair | undefined> {
  const { key } = p2pChat(accountId, peerAccount)
  const [pair] = await readPairs(db, pairs => pairs.where('chat', '=', key), rules, now)
  if (pair || !(await mayRaiseSpirit(db, accountId, peerAccount))) return pair
  return { ...newPair(accountId, peerAccount, dayStart(now, rules)), spokeToday: [] }
}

/** Whether the accounts are friends, neither has blocked the other, and neither is frozen or banned. */
export async function mayRaiseSpirit(db: Reader, one: string, other: string): Promise<boolean> {
  const closed = db.selectFrom('users').select('id').where('id', 'in', [one, other]).where('status', '!=', AccountStatus.normal)
  const obstacles = await Promise.all([isBlocked(db, one, other), isBlocked(db, other, one), closed.execute().then(({ length }) => length > 0)])
  return !obstacles.includes(true) && areFriends(db, one, other)
}

export const pairsOf = (db: Reader, accountId: string, rules: SpiritRules, now: number): Promise<Pair[]> =>
  readPairs(db, pairs => pairs.where(eb => eb.or([eb('firstId', '=', accountId), eb('secondId', '=', accountId)])), rules, now)

/** Reads pairs of friends, and counts the days on which both have written since the last update. */
export async function readPairs(db: Reader, which: (pairs: Pairs) => Pairs, rules: SpiritRules, now: number): Promise<Pair[]> {
  const found = which(db.selectFrom('spiritPairs').selectAll())
  // The start of the day on which a message was sent, calculated like `dayStart`.
  const day = sql<number>`messages."createTime" - (messages."createTime" + ${sql.lit(chinaOffset)}) % ${sql.lit(dayLength(rules))}`
  const [rows, words] = await Promise.all([
    found.execute(),
    db
      .selectFrom(found.where('frozenSince', 'is', null).as('pair'))
      .innerJoin('messages', join => join.onRef('messages.chat', '=', 'pair.chat').onRef('messages.createTime', '>=', 'pair.countedUpTo'))
      .select(['pair.chat', 'messages.senderId', day.as('day')])
      .distinct()
      .where('messages.errorCode', 'is', null)
      .where(isByDevice)
      .execute(),
  ])
  const writersIn = new Map<string, WritersByDay>()
  for (const { chat, senderId, day } of words) {
    const speakers = writersIn.get(chat) ?? new Map()
    writersIn.set(chat, speakers.set(day, [...(speakers.get(day) ?? []), senderId]))
  }
  return rows.map(row => countDays(row, writersIn.get(row.chat) ?? new Map(), rules, now))
}

/** The accounts that have written, by the start of the day. */
type WritersByDay = Map<number, readonly string[]>

function countDays(row: SpiritPairRow, writers: WritersByDay, rules: SpiritRules, now: number): Pair {
  const today = dayStart(now, rules)
  let bond: Bond = row
  let notice: SpiritNotice | undefined
  for (const [day, { length }] of [...writers].sort(([one], [other]) => one - other)) {
    if (length < 2 || day <= bond.lastTogether) continue
    bond = countSharedDay(bond, day, rules)
    notice = progressNoticeOf(bond, rules) ?? notice
  }
  const both = bond.lastTogether === today
  const spokeToday = both ? [row.firstId, row.secondId] : (writers.get(today) ?? [])
  return { ...row, ...bond, countedUpTo: both ? today + dayLength(rules) : today, spokeToday, notice }
}

/**
 * All changes to a pair go through this function. It writes due notices into the chat, and sends the new state to the
 * devices of both friends.
 */
export async function storePair(tx: Tx, pair: Pair, config: SpiritConfig, change: Partial<SpiritPairRow> = {}): Promise<Pair> {
  const { notice, ...changed } = { ...pair, ...change }
  const { spokeToday, ...row } = changed
  const { now } = tx
  const isDue = row.dueAt !== null && row.dueAt <= now
  row.dueAt = nextSilenceNoticeAt(row, config, now)
  await tx
    .insertInto('spiritPairs')
    .values(row)
    .onConflict(known => known.column('chat').doUpdateSet(row))
    .execute()
  const line = notice ?? (isDue ? silenceNoticeOf(row, config, now) : undefined)
  if (line) await writeLine(tx, row, line, config)
  tx.afterCommit(() => {
    for (const account of [row.firstId, row.secondId]) {
      if (tx.devices.isOnline(account)) tx.devices.sendLive(account, 'onSpiritPairChanged', { pair: showPair(changed, account, config, now) })
    }
  })
  return changed
}

/** Adds a notice to the chat. It does not count as unread, sends no push notification, and brings back no deleted chat. */
async function writeLine(tx: Tx, { firstId, secondId }: SpiritPairRow, line: SpiritNotice, config: SpiritConfig): Promise<void> {
  const [text] = spiritNoticeText(line, config)
  const mark: SpiritMark = { ...line, timeUnit: config.timeUnit }
  await storeMessage(tx, {
    conversationType: P2P,
    messageType: MessageType.tip,
    senderId: firstId,
    receiverId: secondId,
    text,
    serverExtension: JSON.stringify({ spirit: mark }),
    listsChat: false,
  })
}
