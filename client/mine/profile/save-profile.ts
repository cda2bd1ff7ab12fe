import type { ImArgs } from '#common/im/operations.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import { t } from './profile-texts.ts'

/** True when it was taken: whoever sees the account hears of it then. */
export function saveProfile(change: ImArgs<'updateSelfUserProfile'>): Promise<boolean> {
  return attempt(() => im.call('updateSelfUserProfile', change), t.notDone)
}
