import type { ReactNode } from 'react'
import css from './chip.module.css'

interface ChipProps {
  children: ReactNode
  /** Whether this one is taken, where chips are there to choose from. */
  on?: boolean
  onTap?: () => void
  /** Cannot be taken now. */
  disabled?: boolean
}

/** A word about somebody, or one of a few to take. */
export function Chip({ children, on, onTap, disabled }: ChipProps) {
  if (!onTap) return <span className={css.word}>{children}</span>
  return (
    <button type="button" className={css.choice} aria-pressed={on} disabled={disabled} onClick={onTap}>
      {children}
    </button>
  )
}

export function Chips({ children, centred }: { children: ReactNode; centred?: boolean }) {
  return (
    <div className={css.chips} data-centred={centred || undefined}>
      {children}
    </div>
  )
}
