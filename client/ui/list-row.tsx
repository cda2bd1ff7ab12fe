import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './list-row.module.css'
import { Tick } from './tick.tsx'

interface ListRowProps {
  /** An avatar or an `IconTile`. */
  start?: ReactNode
  title: ReactNode
  /** Shown directly after the title, such as a role or a badge. */
  beside?: ReactNode
  /** A grey line below the title. */
  detail?: ReactNode
  /** A value at the end of the row, such as a time. */
  end?: ReactNode
  arrow?: boolean
  /** A separate button at the end of the row. */
  action?: ReactNode
  /** For lists with selection: whether this row is selected. Rows that cannot be selected have no `onTap`. */
  picked?: boolean
  onTap?: () => void
}

/** A row in a list of people, teams or chats, on a white page or in a `RowGroup`. For settings, use `Row`. */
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
