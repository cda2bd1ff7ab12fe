import { useEffect, useEffectEvent, useRef } from 'react'
import { usePage } from './navigation.tsx'

/**
 * Calls `look` when the person returns from another page, full-screen view, tab or app, because the displayed data may be out of
 * date.
 */
export function useOnReturn(look: () => unknown, isShown = true): void {
  const { isTop } = usePage()
  const isVisible = isTop && isShown
  const wasLeft = useRef(false)
  const lookAgain = useEffectEvent(() => void look())
  useEffect(() => {
    if (!isVisible) return undefined
    if (wasLeft.current) lookAgain()
    const follow = () => document.visibilityState === 'visible' && lookAgain()
    document.addEventListener('visibilitychange', follow)
    return () => {
      wasLeft.current = true
      document.removeEventListener('visibilitychange', follow)
    }
  }, [isVisible])
}
