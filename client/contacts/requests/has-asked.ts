import { useEffect } from 'react'
import { people } from '#im/people/people.ts'
import { usePageModel } from '#ui/navigation.tsx'
import { FriendApplications } from './friend-applications.ts'

/** Whether a friend request to the account waits. A blocked account can be asked again, which ends the block. */
export function useHasAsked(accountId: string): boolean {
  const model = usePageModel(() => new FriendApplications())
  useEffect(() => void model.applications.more(), [model])
  return model.hasAsked(accountId) && !people.isBlocked(accountId)
}
