import type { Reader } from '#server/core/database.ts'
import { AccountStatus } from '#server/people/standing.ts'
import { privacyOf } from '#server/users/privacy.ts'

/**
 * The one account that the keyword names, if it lets itself be found that way.
 * Digits may be a phone number as well as an account, or a number that was bought.
 */
export async function lookUp(db: Reader, keyword: string, byPhone: boolean) {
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
