import { Children, type ReactNode, type UIEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import css from './swipe-pages.module.css'

interface SwipePagesProps {
  /** Index of the page to scroll to. Takes effect when it changes. */
  at?: number
  /** Displays the dots on top of the pages, as for pictures. */
  over?: boolean
  /** Milliseconds after which the next page follows automatically. After the last comes the first. */
  turnsEvery?: number
  /** Called when the person swipes to another page. For pages below `LineTabs`, which replace the dots. */
  onTurn?: (at: number) => void
  children: ReactNode
}

/** Pages side by side, which the person swipes. Dots below show the current one. */
export function SwipePages({ at = 0, over, turnsEvery, onTurn, children }: SwipePagesProps) {
  const [shown, setShown] = useState(0)
  const frame = useRef<HTMLDivElement>(null)
  const turnTo = useEffectEvent((at: number) => {
    const { current } = frame
    // The person has just swiped to this page, and the scrolling may not have ended yet.
    if (onTurn && at === shown) return
    current?.scrollTo({ left: at * current.clientWidth, behavior: onTurn ? 'instant' : 'smooth' })
  })
  useEffect(() => turnTo(at), [at])
  const pages = Children.toArray(children)
  const next = (shown + 1) % pages.length
  useEffect(() => {
    if (!turnsEvery) return
    const { current } = frame
    const timer = setTimeout(() => current?.scrollTo({ left: next * current.clientWidth, behavior: 'smooth' }), turnsEvery)
    return () => clearTimeout(timer)
  }, [next, turnsEvery])
  const follow = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent<HTMLElement>) => {
    const at = Math.round(scrollLeft / clientWidth)
    setShown(at)
    if (at !== shown) onTurn?.(at)
  }
  return (
    <div className={css.frame} data-over={over || undefined}>
      <div ref={frame} className={css.pages} onScroll={follow}>
        {pages.map((page, index) => (
          <div key={index} className={css.page}>
            {page}
          </div>
        ))}
      </div>
      {pages.length > 1 && !onTurn && (
        <div className={css.dots}>
          {pages.map((_, index) => (
            <i key={index} data-shown={index === shown || undefined} />
          ))}
        </div>
      )}
    </div>
  )
}
