import { Children, type ReactNode, type UIEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import css from './swipe-pages.module.css'

interface SwipePagesProps {
  /** Index of the page to scroll to. Takes effect when it changes. */
  index?: number
  dotsOnPages?: boolean
  /** Milliseconds after which the next page follows automatically. After the last comes the first. */
  autoplayInterval?: number
  /** Called when the person swipes to another page. If set, no dots are shown: the caller has `LineTabs` instead. */
  onPageChange?: (at: number) => void
  children: ReactNode
}

/** Pages side by side, which the person swipes. Dots below show the current one. */
export function SwipePages({ index = 0, dotsOnPages, autoplayInterval, onPageChange, children }: SwipePagesProps) {
  const [shown, setShown] = useState(0)
  const frame = useRef<HTMLDivElement>(null)
  const turnTo = useEffectEvent((at: number) => {
    const { current } = frame
    // Does not scroll if the person has just swiped to this page: their scrolling may not have ended yet.
    if (onPageChange && at === shown) return
    current?.scrollTo({ left: at * current.clientWidth, behavior: onPageChange ? 'instant' : 'smooth' })
  })
  useEffect(() => turnTo(index), [index])
  const pages = Children.toArray(children)
  const next = (shown + 1) % pages.length
  useEffect(() => {
    if (!autoplayInterval) return
    const { current } = frame
    const timer = setTimeout(() => current?.scrollTo({ left: next * current.clientWidth, behavior: 'smooth' }), autoplayInterval)
    return () => clearTimeout(timer)
  }, [next, autoplayInterval])
  const follow = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent<HTMLElement>) => {
    const index = Math.round(scrollLeft / clientWidth)
    setShown(index)
    if (index !== shown) onPageChange?.(index)
  }
  return (
    <div className={css.frame} data-over={dotsOnPages || undefined}>
      <div ref={frame} className={css.pages} onScroll={follow}>
        {pages.map((page, index) => (
          <div key={index} className={css.page}>
            {page}
          </div>
        ))}
      </div>
      {pages.length > 1 && !onPageChange && (
        <div className={css.dots}>
          {pages.map((_, index) => (
            <i key={index} data-shown={index === shown || undefined} />
          ))}
        </div>
      )}
    </div>
  )
}
