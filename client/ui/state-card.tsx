import type { ReactNode } from 'react'
import css from './state-card.module.css'

interface StateCardProps {
  icon: ReactNode
  colour: string
  title: string
  /** Explains what happens next. */
  hint: string
}

/** The status of something that takes days, such as an order. Displayed at the top of its page. */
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
