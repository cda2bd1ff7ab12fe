import type { ReactNode } from 'react'
import css from './foot.module.css'

/** The one main action of a page, always in reach of the thumb: goes into the page's `footer`. */
export function Foot({ note, children }: { note?: ReactNode; children: ReactNode }) {
  return (
    <div className={css.foot}>
      {note && <p>{note}</p>}
      {children}
    </div>
  )
}
