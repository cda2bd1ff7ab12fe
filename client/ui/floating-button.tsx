import type { ReactNode } from 'react'
import css from './floating-button.module.css'

/** A round button above the lower corner of a list, for its main action. */
export function FloatingButton({ label, onTap, children }: { label: string; onTap: () => void; children: ReactNode }) {
  return (
    <button type="button" className={css.button} aria-label={label} onClick={onTap}>
      {children}
    </button>
  )
}
