import { useEffect } from 'react'
import { people } from '#im/people/people.ts'
import { usePageModel } from '#ui/navigation.tsx'
import { FriendApplications } from './friend-applications.ts'

/**
 * Whether the user waits for the account's answer to a friend request. False for a blocked account, so that the user can send a
 * new request, which unblocks it.
 */
export function useHasAsked(accountId: string): boolean {
  const model = usePageModel(() => new FriendApplications())
  useEffect(() => void model.applications.more(), [model])
  return model.hasAsked(accountId) && !people.isBlocked(accountId)
}
