import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './strip.module.css'

interface StripProps {
  icon: ReactNode
  text: string
  /** A quiet word at the end. */
  end?: string
  onTap: () => void
}

/** A short text under the title bar that leads somewhere. Several lie one under another. */
export function Strip({ icon, text, end, onTap }: StripProps) {
  return (
    <button type="button" className={css.strip} onClick={onTap}>
      {icon}
      <span>{text}</span>
      {end && <small>{end}</small>}
      <ChevronRight className={css.arrow} />
    </button>
  )
}
