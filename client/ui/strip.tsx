import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './strip.module.css'

interface StripProps {
  icon: ReactNode
  text: string
  /** A quiet word at the end. */
  end?: string
  /** From 0 to 1, as a thin line at the foot. */
  progress?: number
  /** It is about what people should beware of. */
  warns?: boolean
  onTap: () => void
}

/** A short text under the title bar that leads somewhere. Several lie one under another. */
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
