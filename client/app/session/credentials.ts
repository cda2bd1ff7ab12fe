import { stored } from '#platform/storage.ts'
import { keysOfAccount } from '#platform/storage-keys.ts'

/** Stored on the device, to sign in again at the next start. */
export interface Credentials {
  accountId: string
  imToken: string
}

/** Undefined if the account id or the token is missing. */
export function readSavedCredentials(): Credentials | undefined {
  const accountId = stored.text('saved_account_id')
  const imToken = stored.text('saved_im_token')
  return accountId && imToken ? { accountId, imToken } : undefined
}

export function saveImCredentials({ accountId, imToken }: Credentials): void {
  stored.setText('saved_account_id', accountId)
  stored.setText('saved_im_token', imToken)
}

export function clearSavedCredentials(): void {
  stored.remove('saved_account_id')
  stored.remove('saved_im_token')
}

export function forgetOtherAccounts(accountId: string): void {
  const last = stored.text('last_account_id') ?? ''
  if (last === accountId) return
  stored.clear(keysOfAccount(last))
  stored.setText('last_account_id', accountId)
}
