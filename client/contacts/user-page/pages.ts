import { profilePage } from '#client/profile/pages.ts'
import { aiUserOf } from '#common/ai.ts'
import type { ConversationId } from '#common/im/records.ts'
import { session } from '#im/session.ts'
import { definePage, openPage } from '#ui/navigation.tsx'

export interface UserPageProps {
  accountId: string
  /** For people from a ranking of strangers: hides half of their account number, and the button to add them. */
  discreet?: boolean
  /** The feature that led here. Some people allow no friend requests from the community. */
  source?: 'circle'
  /** The chat that led here. If the person is reported, its messages are the evidence. */
  chat?: ConversationId
}

const userPage = definePage<UserPageProps>('user', () => import(`./user-page.tsx`))

/** Opens an account's contact card. For the person's own account, opens the profile, where they can change it. */
export function openUser(accountId: string, look: Omit<UserPageProps, 'accountId'> = {}): void {
  if (accountId === session.accountId) void openPage(profilePage)
  else void openPage(userPage, { accountId: aiUserOf(accountId), ...look })
}
