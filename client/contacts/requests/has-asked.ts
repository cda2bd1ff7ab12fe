import { useEffect } from 'react'
import { people } from '#im/people/people.ts'
import { usePageModel } from '#ui/navigation.tsx'
import { FriendApplications } from './friend-applications.ts'

/** Whether the account has not answered a friend request from this person yet. False for blocked accounts: a new request unblocks them. */
export function useHasAsked(accountId: string): boolean {
  const model = usePageModel(() => new FriendApplications())
  useEffect(() => void model.applications.more(), [model])
  return model.hasAsked(accountId) && !people.isBlocked(accountId)
}
