import type { Reader } from '#server/core/database.ts'

/** Whether the account's real name is approved. Nobody can hand one in yet, so everybody passes. */
export async function hasRealName(_db: Reader, _accountId: string): Promise<boolean> {
  return true
}
