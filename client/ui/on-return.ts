import { useEffect, useEffectEvent, useRef } from 'react'
import { usePage } from './navigation.tsx'

/** Somebody is back from another page, tab or app: what this one shows may have changed meanwhile. */
export function useOnReturn(look: () => unknown, isShown = true): void {
  const { isTop } = usePage()
  const isSeen = isTop && isShown
  const wasLeft = useRef(false)
  const lookAgain = useEffectEvent(() => void look())
  useEffect(() => {
    if (!isSeen) return undefined
    if (wasLeft.current) lookAgain()
    const follow = () => document.visibilityState === 'visible' && lookAgain()
    document.addEventListener('visibilitychange', follow)
    return () => {
      wasLeft.current = true
      document.removeEventListener('visibilitychange', follow)
    }
  }, [isSeen])
}
