import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './rows.module.css'

/** A white card of rows, with a small heading when it needs one. */
export function RowGroup({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className={css.group}>
      {title && <h2>{title}</h2>}
      <div className={css.card}>{children}</div>
    </section>
  )
}

interface RowProps {
  /** An icon or an avatar. */
  start?: ReactNode
  title: ReactNode
  detail?: ReactNode
  /** Right of the title: a value, a badge. */
  end?: ReactNode
  /** A row that opens something shows an arrow. */
  onTap?: () => void
  arrow?: boolean
}

export function Row({ start, title, detail, end, onTap, arrow = Boolean(onTap) }: RowProps) {
  const content = (
    <>
      {start && <span className={css.start}>{start}</span>}
      <span className={css.texts}>
        <span className={css.title}>{title}</span>
        {detail && <span className={css.detail}>{detail}</span>}
      </span>
      {end && <span className={css.end}>{end}</span>}
      {arrow && <ChevronRight className={css.arrow} />}
    </>
  )
  if (!onTap) return <div className={css.row}>{content}</div>
  return (
    <button type="button" className={css.row} onClick={onTap}>
      {content}
    </button>
  )
}
