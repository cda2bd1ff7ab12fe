import { chinaDayStart } from '#common/china-time.ts'
import { masked } from '#common/masks.ts'
import type { ListPage } from '#common/pages.ts'
import type { TodayBan } from '#common/reports.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import type { Defaulted, Reader, Tx } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'
import { autoId, createTable, type Migrations } from '#server/core/tables.ts'
import { closeAccount } from '#server/people/change-standing.ts'
import { AccountStatus } from '#server/people/standing.ts'

/** The latest ban of an account. Its end is `bannedUntil` in `users`. */
interface AccountBanRow {
  id: number
  accountId: string
  /** JSON: name of the violation in both languages. */
  violation: string
  createdAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    accountBans: Defaulted<AccountBanRow, 'id'>
  }
}

export const accountBanTables: Migrations = {
  'account bans': db =>
    createTable(
      db,
      'accountBans',
      { id: autoId, accountId: 'text', violation: 'text', createdAt: 'number' },
      { indexes: { accountBansByAccount: ['accountId'], accountBansByTime: ['createdAt'] } },
    ),
}

interface Ban {
  until: number
  /** Public, in the list of today's bans. */
  violation: Text
  /** Shown only to the owner of the account. */
  reason: string
}

export async function banAccount(tx: Tx, accountId: string, { until, violation, reason }: Ban): Promise<void> {
  await closeAccount(tx, accountId, { status: AccountStatus.banned, bannedUntil: until, banReason: reason })
  await tx.deleteFrom('accountBans').where('accountId', '=', accountId).execute()
  await tx
    .insertInto('accountBans')
    .values({ accountId, violation: JSON.stringify(violation), createdAt: tx.now })
    .execute()
}

const activeBans = (db: Reader) =>
  db
    .selectFrom('accountBans')
    .innerJoin('users', 'users.id', 'accountBans.accountId')
    .selectAll('accountBans')
    .where('users.status', '=', AccountStatus.banned)

export function bansOfToday(app: App, query: PageQuery, language: Language): Promise<ListPage<TodayBan>> {
  const today = activeBans(app.db.read).where('accountBans.createdAt', '>=', chinaDayStart(app.clock.now()))
  const show = ({ id, accountId, violation }: AccountBanRow) => ({
    id: String(id),
    account: masked(accountId, 2, 2, '*****'),
    type: inLanguage(JSON.parse(violation) as Text, language),
  })
  return pageOf(today, query, rows => rows.map(show), { by: 'accountBans.id' })
}

/** Banned and frozen accounts. The one that reopens first comes first. */
export const closedAccounts = (db: Reader) =>
  db
    .selectFrom('users')
    .select(['id', 'name', 'status', 'bannedUntil', 'banReason'])
    .where('status', 'in', [AccountStatus.banned, AccountStatus.frozen])
    .orderBy('bannedUntil')
    .execute()
