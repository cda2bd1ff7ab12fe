import type { ReactNode } from 'react'
import css from './chip.module.css'

interface ChipProps {
  children: ReactNode
  /** For chips that can be selected: whether this one is. */
  on?: boolean
  onTap?: () => void
  disabled?: boolean
}

/** A short word with a background, such as a tag. With `onTap`, it is a button. */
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
