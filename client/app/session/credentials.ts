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
/** Kept for whoever is signed in, and gone with them. Everything else names its account or conversation in the key, and is there when the person comes back. */
const ofWhoeverIsSignedIn =
  /^(privacy_settings_v1|chat_bubble_style_id|team_application_read_time|custom_welcome_message|circle_feed_.*|splash_adverts|request_keys)$/

export function forgetOtherAccounts(accountId: string): void {
  if (stored.text(lastAccount) === accountId) return
  stored.clear(ofWhoeverIsSignedIn)
  stored.setText(lastAccount, accountId)
}
