import { useEffect } from 'react'
import { type Loaded, useLoaded } from '#ui/loaded.tsx'
import { onNewDay } from './new-day.ts'
import { im } from './sdk/im.ts'
import { session } from './session.ts'

/**
 * Loads a value that may change every day, such as today's tasks. Loads it again when a new day begins, after a reconnect, and
 * when the account's balance or profile changes.
 */
export function useToday<Value>(load: () => Promise<Value>): Loaded<Value> {
  const today = useLoaded(load)
  useEffect(() => {
    const refresh = () => void today.refresh()
    const endDays = onNewDay(refresh)
    const unfollow = im.follow({
      onBalanceChanged: refresh,
      onDataSync: refresh,
      onUserProfileChanged: ({ users }) => users.some(({ accountId }) => accountId === session.accountId) && refresh(),
    })
    return () => {
      endDays()
      unfollow()
    }
  }, [today])
  return today
}
