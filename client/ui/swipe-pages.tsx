import { Children, type ReactNode, type UIEvent, useState } from 'react'
import css from './swipe-pages.module.css'

/** Pages side by side, with a dot for each under them. */
export function SwipePages({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState(0)
  const pages = Children.toArray(children)
  const follow = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent<HTMLElement>) => setShown(Math.round(scrollLeft / clientWidth))
  return (
    <div className={css.frame}>
      <div className={css.pages} onScroll={follow}>
        {pages.map((page, index) => (
          <div key={index} className={css.page}>
            {page}
          </div>
        ))}
      </div>
      {pages.length > 1 && (
        <div className={css.dots}>
          {pages.map((_, index) => (
            <i key={index} data-shown={index === shown || undefined} />
          ))}
        </div>
      )}
    </div>
  )
}
