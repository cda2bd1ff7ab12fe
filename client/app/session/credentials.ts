import { stored } from '#platform/storage.ts'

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

const lastAccount = 'last_account_id'
/** Storage keys that are deleted when another account signs in. All other keys name their account or chat, and stay. */
const keysOfOneAccount =
  /^(privacy_settings_v1|chat_bubble_style_id|team_application_read_time|custom_welcome_message|circle_feed_.*|splash_adverts|request_keys)$/

export function forgetOtherAccounts(accountId: string): void {
  if (stored.text(lastAccount) === accountId) return
  stored.clear(keysOfOneAccount)
  stored.setText(lastAccount, accountId)
}
