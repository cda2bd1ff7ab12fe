import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '#ui/spinner.tsx'
import css from './message-action.module.css'

interface MessageActionProps {
  children: ReactNode
  /** Draws the button in grey, such as for a vote that has ended. */
  isGrey?: boolean
  busy?: boolean
  onTap?: () => void
}

/** A button below a message, such as one that opens a vote. */
export function MessageAction({ children, isGrey, busy, onTap }: MessageActionProps) {
  return (
    <button type="button" className={css.action} data-quiet={isGrey || undefined} disabled={busy || !onTap} onClick={onTap}>
      {busy ? <Spinner small /> : children}
      {!busy && <ChevronRight />}
    </button>
  )
}
