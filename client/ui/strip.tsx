import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './strip.module.css'

interface StripProps {
  icon: ReactNode
  text: string
  onTap: () => void
}

/** One line under the title bar that leads somewhere. Several lie one under another. */
export function Strip({ icon, text, onTap }: StripProps) {
  return (
    <button type="button" className={css.strip} onClick={onTap}>
      {icon}
      <span>{text}</span>
      <ChevronRight className={css.arrow} />
    </button>
  )
}
