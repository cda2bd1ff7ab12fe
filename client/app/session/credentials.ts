import { stored } from '#platform/storage.ts'

/** What opens the account again at the next start. */
export interface Credentials {
  accountId: string
  imToken: string
}

/** One without the other counts as none. */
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

const lastAccount = 'last_account_id'
const ofTheDevice = [lastAccount, 'auth_token', 'notification_permission_prompted', 'privacy_agreed', 'uikit_language', 'app_device_uuid']

/** Everything else that is stored belongs to an account, and is not for the next one. */
export function forgetOtherAccounts(accountId: string): void {
  if (stored.text(lastAccount) === accountId) return
  stored.keepOnly(ofTheDevice)
  stored.setText(lastAccount, accountId)
}
