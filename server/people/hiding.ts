import type { Reader, Tx } from '#server/core/database.ts'
import { anyOf } from '#server/core/statement.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'

const EVERYBODY = '*'

interface HidingRow {
  accountId: string
  /** Another account, or `*` for everybody. They see `accountId` as offline. */
  hiddenFrom: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    hiding: HidingRow
  }
}
declare module '#server/core/events.ts' {
  interface DomainEvents {
    /** The settings for who sees the account online have changed. `before`: the previous ones. */
    hidingChanged: { accountId: string; before: Hiding }
  }
}

export const hidingTables: Migrations = {
  hiding: db => createTable(db, 'hiding', { accountId: 'text', hiddenFrom: 'text' }, { key: ['accountId', 'hiddenFrom'] }),
}

/** The people who see an account as offline, even if it is online. Without VIP, only `blocked` applies. */
export interface Hiding {
  invisible: boolean
  /** Accounts that the owner has chosen one by one. */
  stealthAccounts: string[]
  /** Accounts that this one has blocked. */
  blocked: string[]
}

export const hidesFrom = ({ invisible, stealthAccounts, blocked }: Hiding, watcher: string): boolean =>
  invisible || stealthAccounts.includes(watcher) || blocked.includes(watcher)

const visible: Hiding = { invisible: false, stealthAccounts: [], blocked: [] }

export async function readHiding(db: Reader, accountIds: readonly string[]): Promise<(accountId: string) => Hiding> {
  if (accountIds.length === 0) return () => visible
  const [hiding, blocks] = await Promise.all([
    db
      .selectFrom('hiding')
      .innerJoin('users', 'users.id', 'hiding.accountId')
      .select(['accountId', 'hiddenFrom'])
      .where('accountId', 'in', anyOf(db, accountIds))
      .where('vipUntil', 'is not', null)
      .execute(),
    db.selectFrom('blocks').select(['accountId', 'blockedId']).where('accountId', 'in', anyOf(db, accountIds)).execute(),
  ])
  const byAccount = new Map<string, Hiding>()
  const choiceOf = (accountId: string) => {
    const choice = byAccount.get(accountId) ?? { invisible: false, stealthAccounts: [], blocked: [] }
    byAccount.set(accountId, choice)
    return choice
  }
  for (const { accountId, hiddenFrom } of hiding) {
    if (hiddenFrom === EVERYBODY) choiceOf(accountId).invisible = true
    else choiceOf(accountId).stealthAccounts.push(hiddenFrom)
  }
  for (const { accountId, blockedId } of blocks) choiceOf(accountId).blocked.push(blockedId)
  return accountId => byAccount.get(accountId) ?? visible
}

export const hidingOf = async (db: Reader, accountId: string): Promise<Hiding> => (await readHiding(db, [accountId]))(accountId)

async function setHiding(tx: Tx, accountId: string, hiddenFrom: string, on: boolean): Promise<void> {
  if (on) {
    await tx
      .insertInto('hiding')
      .values({ accountId, hiddenFrom })
      .onConflict(conflict => conflict.doNothing())
      .execute()
  } else await tx.deleteFrom('hiding').where('accountId', '=', accountId).where('hiddenFrom', '=', hiddenFrom).execute()
}

export const setInvisible = (tx: Tx, accountId: string, on: boolean) => setHiding(tx, accountId, EVERYBODY, on)
export const setStealth = (tx: Tx, accountId: string, target: string, on: boolean) => setHiding(tx, accountId, target, on)
