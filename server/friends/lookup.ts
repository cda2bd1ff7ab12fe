import type { Reader } from '#server/core/database.ts'
import { AccountStatus } from '#server/people/standing.ts'
import { privacyOf } from '#server/users/privacy.ts'

/** Finds an account by its id or special number, and with `byPhone` also by its phone number. Respects its privacy settings. */
export async function findAccount(db: Reader, keyword: string, byPhone: boolean) {
  const find = (column: 'phone' | 'id' | 'prettyNumber') =>
    db
      .selectFrom('users')
      .select(['id', 'name', 'avatar'])
      .where(column, '=', keyword)
      .where('status', '!=', AccountStatus.cancelled)
      .executeTakeFirst()
  const phoneOwner = byPhone ? await find('phone') : undefined
  if (phoneOwner && (await privacyOf(db, phoneOwner.id)).phoneSearchEnabled) return phoneOwner
  const account = (await find('id')) ?? (await find('prettyNumber'))
  return account && (await privacyOf(db, account.id)).accountSearchEnabled ? account : undefined
}
