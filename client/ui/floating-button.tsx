import type { ReactNode } from 'react'
import css from './floating-button.module.css'

/** The one thing to do on a list: stands over its lower corner, in whatever holds the list. */
export function FloatingButton({ label, onTap, children }: { label: string; onTap: () => void; children: ReactNode }) {
  return (
    <button type="button" className={css.button} aria-label={label} onClick={onTap}>
      {children}
    </button>
  )
}
