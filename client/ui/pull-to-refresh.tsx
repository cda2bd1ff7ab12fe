import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { pause } from '#platform/pause.ts'
import css from './pull-to-refresh.module.css'
import { Spinner } from './spinner.tsx'

/** Pixels that the spinner has to be pulled down to start a refresh. */
const refreshDistance = 64
/** Returns how far the spinner moves when the finger has moved by `distance`. The resistance increases. */
const withResistance = (distance: number) => Math.max(0.1, distance / (1 + distance / 200))

/**
 * A spinner that the person pulls down to refresh a page, when it is scrolled to the top. Must be the first element of the
 * scrolling container.
 */
export function PullToRefresh({ onRefresh }: { onRefresh: () => Promise<unknown> }) {
  const top = useRef<HTMLDivElement>(null)
  const mark = useRef<HTMLDivElement>(null)
  const [refreshing, setRefreshing] = useState(false)
  const refresh = useEffectEvent(async () => {
    setRefreshing(true)
    // Shows the spinner for at least half a second, so that the person notices the refresh.
    await Promise.all([onRefresh(), pause(500)]).finally(() => setRefreshing(false))
  })

  useEffect(() => {
    const place = top.current?.parentElement
    if (!place) return
    let from: Touch | undefined
    let pulled = 0
    let isBusy = false
    const pull = (distance: number) => {
      pulled = distance
      if (mark.current) mark.current.style.transform = distance ? `translateY(${distance}px) rotate(${distance * 4}deg)` : ''
    }
    const start = ({ touches, target }: TouchEvent) => {
      from = touches.length === 1 && !isBusy && isAtTop(target as Element, place) ? touches[0] : undefined
    }
    const move = (event: TouchEvent) => {
      const [touch] = event.touches
      if (!from || !touch) return
      const down = touch.clientY - from.clientY
      const aside = Math.abs(touch.clientX - from.clientX)
      if (pulled === 0 && down === 0 && aside === 0) return
      // Only a gesture that begins downwards is a pull. Otherwise, the browser scrolls, and does not let the app take over later.
      if (pulled === 0 && down <= aside) {
        from = undefined
        return
      }
      event.preventDefault()
      pull(withResistance(down))
    }
    const end = async ({ type }: TouchEvent) => {
      const isMeant = type === 'touchend' && pulled > refreshDistance
      from = undefined
      pull(0)
      if (!isMeant) return
      isBusy = true
      await refresh()
      isBusy = false
    }
    const listening = new AbortController()
    const { signal } = listening
    place.addEventListener('touchstart', start, { passive: true, signal })
    place.addEventListener('touchmove', move, { passive: false, signal })
    place.addEventListener('touchend', end, { signal })
    place.addEventListener('touchcancel', end, { signal })
    return () => listening.abort()
  }, [])

  return (
    <div ref={top} className={css.top}>
      <div ref={mark} className={css.mark} data-refreshing={refreshing || undefined}>
        <Spinner small />
      </div>
    </div>
  )
}

function isAtTop(touched: Element, content: Element): boolean {
  for (let element: Element | null = touched; element; element = element.parentElement) {
    if (element.scrollTop > 0) return false
    if (element === content) return true
  }
  return false
}
