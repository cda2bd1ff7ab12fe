import type { Asset } from '#common/ledger.ts'
import type { Text } from '#common/text.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { statement } from '#server/core/statement.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'

/** The other side of every movement: what people get comes from there, what they give goes there. */
type House = 'cashier' | 'shop' | 'lottery' | 'tasks' | 'operator'

/**
 * One movement between a person and the house, so all of them together are always zero. A person's own are numbered, and
 * the last one holds the balance. Nothing here is ever changed or deleted: a mistake is set right by a movement the other way.
 */
export interface EntryRow {
  accountId: string
  asset: Asset
  id: number
  house: House
  /** Below zero: the person gives. */
  amount: number
  balance: number
  key: string
  /** JSON: a Text. */
  title: string
  at: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    ledger: EntryRow
  }
}

declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** Somebody has more or less of something. */
    assetMoved: Pick<EntryRow, 'accountId' | 'asset' | 'amount' | 'balance' | 'house'>
  }
}

export const ledgerTables: Migrations = {
  ledger: db =>
    createTable(
      db,
      'ledger',
      {
        accountId: 'text',
        asset: 'text',
        id: 'number',
        house: 'text',
        amount: 'number',
        balance: 'number',
        key: 'text',
        title: 'text',
        at: 'number',
      },
      { key: ['accountId', 'asset', 'id'], clustered: true, unique: { ledgerByKey: ['accountId', 'asset', 'key'] } },
    ),
}

export interface Movement extends Pick<EntryRow, 'accountId' | 'asset' | 'amount' | 'house'> {
  /** What it is for, as the person reads it. */
  title: Text
  /** What it is for, such as `order 17`: the same thing is never paid, rewarded or refunded twice. */
  key: string
}

/** For writes that move coins: called first, as every turn. */
export const takeAssetTurn = (tx: Tx, accountId: string) => tx.takeTurn(`assets of ${accountId}`)

/** The only way in which coins and experience change hands: in one write with what they are for. A known key answers with its first movement. */
export async function move(tx: Tx, { accountId, asset, amount, house, title, key }: Movement): Promise<EntryRow> {
  if (!Number.isSafeInteger(amount)) throw new Error(`${amount} ${asset} cannot be moved`)
  await takeAssetTurn(tx, accountId)
  const [[done], [last]] = await Promise.all([findByKey(tx, { accountId, asset, key }), findLast(tx, { accountId, asset })])
  if (done) return done
  const balance = (last?.balance ?? 0) + amount
  if (balance < 0) refuse(['Pevo 余额不足', 'You do not have enough Pevo'])
  const entry: EntryRow = { accountId, asset, id: (last?.id ?? 0) + 1, house, amount, balance, key, title: JSON.stringify(title), at: tx.now }
  await addEntry(tx, entry)
  await tx.emit('assetMoved', { accountId, asset, amount, balance, house })
  tx.afterCommit(() => tx.devices.sendLive(accountId, 'onBalanceChanged', { asset, balance }))
  return entry
}

export async function balanceOf(db: Reader, accountId: string, asset: Asset): Promise<number> {
  const [last] = await findLast(db, { accountId, asset })
  return last?.balance ?? 0
}

const findLast = statement<Pick<EntryRow, 'accountId' | 'asset'>>()((db, value) =>
  db
    .selectFrom('ledger')
    .select(['id', 'balance'])
    .where('accountId', '=', value('accountId'))
    .where('asset', '=', value('asset'))
    .orderBy('id', 'desc')
    .limit(1),
)

const findByKey = statement<Pick<EntryRow, 'accountId' | 'asset' | 'key'>>()((db, value) =>
  db.selectFrom('ledger').selectAll().where('accountId', '=', value('accountId')).where('asset', '=', value('asset')).where('key', '=', value('key')),
)

const addEntry = statement<EntryRow>()((db, value) =>
  db.insertInto('ledger').values({
    accountId: value('accountId'),
    asset: value('asset'),
    id: value('id'),
    house: value('house'),
    amount: value('amount'),
    balance: value('balance'),
    key: value('key'),
    title: value('title'),
    at: value('at'),
  }),
)
