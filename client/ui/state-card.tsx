import type { ReactNode } from 'react'
import css from './state-card.module.css'

interface StateCardProps {
  icon: ReactNode
  colour: string
  title: string
  /** What happens next. */
  hint: string
}

/** Where something is that takes days, at the top of its page. */
export function StateCard({ icon, colour, title, hint }: StateCardProps) {
  return (
    <header className={css.state} style={{ color: colour }}>
      {icon}
      <span>
        <b>{title}</b>
        <small>{hint}</small>
      </span>
    </header>
  )
}
