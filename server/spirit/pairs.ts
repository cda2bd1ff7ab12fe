import { type SelectQueryBuilder, sql } from 'kysely'
import { chinaOffset } from '#common/china-time.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import {
  type Bond,
  dayLength,
  dayStart,
  lineOfMeeting,
  lineOfSilence,
  meet,
  nextMoment,
  type SpiritLine,
  type SpiritRules,
  wordsOf,
} from '#common/spirit/days.ts'
import type { SpiritAction } from '#common/spirit/growth.ts'
import type { SpiritConfig, SpiritLook, SpiritMark } from '#common/spirit/records.ts'
import type { Reader, Tables, Tx } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { p2pChat } from '#server/im/chats.ts'
import { isByDevice, storeMessage } from '#server/im/messages.ts'
import { areFriends } from '#server/people/friendships.ts'
import { showPair } from './showing.ts'

/** Two people who are friends, or were. */
interface SpiritPairRow extends Bond {
  /** Their chat. */
  chat: string
  firstId: string
  secondId: string
  /** Messages from here on were not counted yet. */
  countedUpTo: number
  /** When there is something to say about their silence. */
  dueAt: number | null
  look: SpiritLook
  name: string
  adoptedBy: string
  adoptedAt: number
  /** JSON: Care, by account. */
  care: string
}

/** What one of them has done on a day. */
export type Care = { day: number } & Record<SpiritAction | 'RENAME', number>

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
}

/** As it is now. */
export interface Pair extends SpiritPairRow {
  /** Who has written today. */
  spokeToday: readonly string[]
  /** What the days tell that nobody had counted yet. */
  news?: SpiritLine
}

/** Of two friends who have said nothing yet. */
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
  if (pair || !(await areFriends(db, accountId, peerAccount))) return pair
  return { ...newPair(accountId, peerAccount, dayStart(now, rules)), spokeToday: [] }
}

export const pairsOf = (db: Reader, accountId: string, rules: SpiritRules, now: number): Promise<Pair[]> =>
  readPairs(db, pairs => pairs.where(eb => eb.or([eb('firstId', '=', accountId), eb('secondId', '=', accountId)])), rules, now)

/** What was said since somebody last counted is found in the chats: no message waits for a spirit, and none is forgotten. */
export async function readPairs(db: Reader, which: (pairs: Pairs) => Pairs, rules: SpiritRules, now: number): Promise<Pair[]> {
  const found = which(db.selectFrom('spiritPairs').selectAll())
  // The same as `dayStart`.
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
  const speakersIn = new Map<string, Speakers>()
  for (const { chat, senderId, day } of words) {
    const speakers = speakersIn.get(chat) ?? new Map()
    speakersIn.set(chat, speakers.set(day, [...(speakers.get(day) ?? []), senderId]))
  }
  return rows.map(row => count(row, speakersIn.get(row.chat) ?? new Map(), rules, now))
}

/** By day. */
type Speakers = Map<number, readonly string[]>

function count(row: SpiritPairRow, speakers: Speakers, rules: SpiritRules, now: number): Pair {
  const today = dayStart(now, rules)
  let bond: Bond = row
  let news: SpiritLine | undefined
  for (const [day, { length }] of [...speakers].sort(([one], [other]) => one - other)) {
    if (length < 2 || day <= bond.lastTogether) continue
    bond = meet(bond, day, rules)
    news = lineOfMeeting(bond, rules) ?? news
  }
  const both = bond.lastTogether === today
  const spokeToday = both ? [row.firstId, row.secondId] : (speakers.get(today) ?? [])
  return { ...row, ...bond, countedUpTo: both ? today + dayLength(rules) : today, spokeToday, news }
}

/**
 * The only way to change a pair. What there is to say is written into their chat, once; and the devices of both see how
 * the spirit is now.
 */
export async function storePair(tx: Tx, pair: Pair, config: SpiritConfig, change: Partial<SpiritPairRow> = {}): Promise<Pair> {
  const { news, ...changed } = { ...pair, ...change }
  const { spokeToday, ...row } = changed
  const { now } = tx
  const isDue = row.dueAt !== null && row.dueAt <= now
  row.dueAt = nextMoment(row, config, now)
  await tx
    .insertInto('spiritPairs')
    .values(row)
    .onConflict(known => known.column('chat').doUpdateSet(row))
    .execute()
  const line = news ?? (isDue ? lineOfSilence(row, config, now) : undefined)
  if (line) await writeLine(tx, row, line, config)
  tx.afterCommit(() => {
    for (const account of [row.firstId, row.secondId]) {
      if (tx.devices.isOnline(account)) tx.devices.sendLive(account, 'onSpiritPairChanged', { pair: showPair(changed, account, config, now) })
    }
  })
  return changed
}

/** It counts as read, and no phone rings for it. */
async function writeLine(tx: Tx, { firstId, secondId }: SpiritPairRow, line: SpiritLine, config: SpiritConfig): Promise<void> {
  const [text] = wordsOf(line, config)
  const mark: SpiritMark = { ...line, timeUnit: config.timeUnit }
  await storeMessage(tx, {
    conversationType: P2P,
    messageType: MessageType.tip,
    senderId: firstId,
    receiverId: secondId,
    text,
    serverExtension: JSON.stringify({ spirit: mark }),
  })
}
