import { profilePage } from '#client/mine/profile/pages.ts'
import { aiUserOf } from '#common/ai.ts'
import type { ConversationId } from '#common/im/records.ts'
import { session } from '#im/session.ts'
import { definePage, openPage } from '#ui/navigation.tsx'

export interface UserPageProps {
  accountId: string
  /** From lists in which strangers are ranked: half of the number stays hidden, and nobody is added. */
  discreet?: boolean
  /** Where it was come upon: not everybody wants to be added from there. */
  source?: 'circle'
  /** In which they have said something. */
  chat?: ConversationId
}

const userPage = definePage<UserPageProps>('user', () => import(`./user-page.tsx`))

/** The card behind every name and avatar; behind one's own, the profile to change. */
export function openUser(accountId: string, look: Omit<UserPageProps, 'accountId'> = {}): void {
  if (accountId === session.accountId) void openPage(profilePage)
  else void openPage(userPage, { accountId: aiUserOf(accountId), ...look })
}
