import { dayStart, unfreezeBond } from '#common/spirit/days.ts'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { anyOf } from '#server/core/statement.ts'
import { p2pChat } from '#server/im/chats.ts'
import { findPair, mayRaiseSpirit, newPair, type Pair, pairsOf, readPairs, storePair } from './pairs.ts'
import { type Spirits, spirits } from './spirits.ts'

/** One person has written to another one. */
export interface WrittenMessage {
  from: string
  to: string
  at: number
}

/** Updates the spirits, the pets that friends raise by writing to each other. */
export async function updateSpirits(tx: Tx, words: readonly WrittenMessage[]): Promise<void> {
  const config = spirits.content()
  if (!config.enabled) return
  const chats = words.map(({ from, to }) => p2pChat(from, to).key)
  const rows = await tx.selectFrom('spiritPairs').select('chat').where('chat', 'in', anyOf(tx, chats)).execute()
  const known = new Set(rows.map(({ chat }) => chat))
  for (const { from, to, at } of words) {
    const pair = newPair(from, to, dayStart(at, config))
    if (!known.has(pair.chat) && (await mayRaiseSpirit(tx, from, to))) await tx.insertInto('spiritPairs').values(pair).execute()
  }
  const pairs = await readPairs(tx, found => found.where('chat', 'in', anyOf(tx, chats)).where('frozenSince', 'is', null), config, tx.now)
  for (const pair of pairs) if (pair.chatDays > 0 || pair.spokeToday.length > 0) await storePair(tx, pair, config)
}

/** Pairs of friends that one run of the job handles. The next run follows a second later. */
const pairsPerRun = 20

/** Writes a notice into chats in which friends have not written for days. After an outage, only the latest notice is written. */
export async function sendSilenceNotices({ db, clock }: Pick<App, 'db' | 'clock'>): Promise<void> {
  const config = spirits.content()
  const now = clock.now()
  const due = await db.read.selectFrom('spiritPairs').select('chat').where('dueAt', '<=', now).orderBy('dueAt').limit(pairsPerRun).execute()
  if (due.length === 0 || !config.enabled) return
  const chats = due.map(({ chat }) => chat)
  await db.write(async tx => {
    const pairs = await readPairs(tx, found => found.where('chat', 'in', anyOf(tx, chats)).where('dueAt', '<=', now), config, tx.now)
    for (const pair of pairs) await storePair(tx, pair, config)
  })
}

/** Freezes the spirit (a pet) of two friends while they cannot raise it, such as after a block. Unfreezes it afterwards. */
export async function updateFreeze(tx: Tx, accountId: string, other: string): Promise<void> {
  const config = spirits.content()
  const pair = await findPair(tx, accountId, other, config, tx.now)
  if (pair) await freezeOrUnfreeze(tx, [pair], config)
}

/** Like `updateFreeze`, for the spirits (pets) that the account raises with all of its friends. */
export async function updateFreezes(tx: Tx, accountId: string): Promise<void> {
  const config = spirits.content()
  await freezeOrUnfreeze(tx, await pairsOf(tx, accountId, config, tx.now), config)
}

async function freezeOrUnfreeze(tx: Tx, pairs: readonly Pair[], config: Spirits): Promise<void> {
  const { now } = tx
  const mayRaise = await Promise.all(pairs.map(({ firstId, secondId }) => mayRaiseSpirit(tx, firstId, secondId)))
  for (const [index, pair] of pairs.entries()) {
    const isFrozen = !mayRaise[index]
    if (isFrozen === (pair.frozenSince !== null)) continue
    await storePair(tx, pair, config, isFrozen ? { frozenSince: now } : { ...unfreezeBond(pair, config, now), countedUpTo: dayStart(now, config) })
  }
}
