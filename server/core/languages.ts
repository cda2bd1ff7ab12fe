import { sql } from 'kysely'
import type { Language } from '#common/text.ts'
import type { Reader, Tx } from './database.ts'
import { createTable, type Migrations, type Schema } from './tables.ts'

interface AccountLanguageRow {
  accountId: string
  /** Language of the app that the account has used last. */
  language: Language
}
declare module './database.ts' {
  interface Tables {
    accountLanguages: AccountLanguageRow
  }
}

export const languageTables: Migrations = {
  'languages of accounts': db =>
    createTable(db, 'accountLanguages', { accountId: 'text', language: 'text' }, { key: ['accountId'], clustered: true }),
}

/** Returns the language for messages from the service. Responses are in the language of their request. */
export async function findLanguage(db: Reader, accountId: string): Promise<Language> {
  const row = await db.selectFrom('accountLanguages').select('language').where('accountId', '=', accountId).executeTakeFirst()
  return row?.language ?? 'zh'
}

export async function storeLanguage(tx: Tx, accountId: string, language: Language): Promise<void> {
  await tx
    .insertInto('accountLanguages')
    .values({ accountId, language })
    .onConflict(conflict => conflict.column('accountId').doUpdateSet({ language }))
    .execute()
}

/**
 * Moves the languages of accounts to `accountLanguages`. Earlier versions stored them in a column of other tables. On
 * PostgreSQL, that column stays: during an update, older servers still use it.
 */
export async function moveLanguages(db: Schema, table: string, owner = 'accountId'): Promise<void> {
  await sql`insert into "accountLanguages" ("accountId", language)
    select distinct ${sql.ref(owner)}, 'en' from ${sql.table(table)} where language = 'en' on conflict do nothing`.execute(db)
  if (db.kind === 'embedded') await db.schema.alterTable(table).dropColumn('language').execute()
  else await sql`alter table ${sql.table(table)} alter column language set default 'zh'`.execute(db)
}
