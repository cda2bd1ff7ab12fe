import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './strip.module.css'

interface StripProps {
  icon: ReactNode
  text: string
  /** A grey word at the end. */
  end?: string
  /** From 0 to 1, displayed as a thin line at the bottom. */
  progress?: number
  /** Colours for a warning. */
  warns?: boolean
  onTap: () => void
}

/** A one-line button below the title bar. Several are stacked. */
export function Strip({ icon, text, end, progress, warns, onTap }: StripProps) {
  return (
    <button type="button" className={css.strip} data-warns={warns || undefined} onClick={onTap}>
      {icon}
      <span>{text}</span>
      {end && <small>{end}</small>}
      <ChevronRight className={css.arrow} />
      {progress !== undefined && <i className={css.progress} style={{ transform: `scaleX(${Math.min(1, progress)})` }} />}
    </button>
  )
}
