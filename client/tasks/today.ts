import { useEffect } from 'react'
import { chinaDayStart } from '#common/china-time.ts'
import { im } from '#im/sdk/im.ts'
import { type Loaded, useLoaded } from '#ui/loaded.tsx'

/** So soon a page notices that the day has turned. */
const looksEvery = 10_000

/** What is true today: asked for anew when a task has brought something, and when another day begins. */
export function useToday<Value>(load: () => Promise<Value>): Loaded<Value> {
  const today = useLoaded(load)
  useEffect(() => {
    const refresh = () => void today.refresh()
    let day = chinaDayStart(Date.now())
    const clock = setInterval(() => {
      const now = chinaDayStart(Date.now())
      if (now !== day) refresh()
      day = now
    }, looksEvery)
    const unfollow = im.follow({ onBalanceChanged: refresh, onDataSync: refresh })
    return () => {
      clearInterval(clock)
      unfollow()
    }
  }, [today])
  return today
}
