import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './list-row.module.css'
import { Tick } from './tick.tsx'

interface ListRowProps {
  /** An avatar, or an `IconTile`. */
  start?: ReactNode
  title: ReactNode
  /** Right beside the title: a role, a mark. */
  beside?: ReactNode
  /** A quiet line below. */
  detail?: ReactNode
  /** A value at the end, such as a time. */
  end?: ReactNode
  arrow?: boolean
  /** A button of its own at the end. */
  action?: ReactNode
  /** Where some are picked: whether this one is. What cannot be picked has no `onTap`. */
  picked?: boolean
  onTap?: () => void
}

/** One of many people, teams and chats, on a white page or in a `RowGroup`. What is set or read stands in a `Row`. */
export function ListRow({ start, title, beside, detail, end, arrow, action, picked, onTap }: ListRowProps) {
  const content = (
    <>
      {picked !== undefined && <Tick on={picked} />}
      {start}
      <span className={css.texts}>
        <span className={css.name}>
          <span className={css.title}>{title}</span>
          {beside}
        </span>
        {detail && <span className={css.detail}>{detail}</span>}
      </span>
      {end && <span className={css.end}>{end}</span>}
      {arrow && <ChevronRight className={css.arrow} />}
    </>
  )
  return (
    <div className={css.row}>
      {onTap ? (
        <button type="button" className={css.content} aria-pressed={picked} onClick={onTap}>
          {content}
        </button>
      ) : (
        <div className={css.content}>{content}</div>
      )}
      {action && <span className={css.action}>{action}</span>}
    </div>
  )
}
