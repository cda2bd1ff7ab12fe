import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '#ui/spinner.tsx'
import css from './message-action.module.css'

interface MessageActionProps {
  children: ReactNode
  /** Draws the button in grey, such as for a vote that has ended. */
  isGrey?: boolean
  busy?: boolean
  /** Missing if there is nothing left to do: `children` then appear as text. */
  onTap?: () => void
}

/** A button below a message, such as one that opens a vote. */
export function MessageAction({ children, isGrey, busy, onTap }: MessageActionProps) {
  if (!onTap) return <p className={css.done}>{children}</p>
  return (
    <button type="button" className={css.action} data-quiet={isGrey || undefined} disabled={busy} onClick={onTap}>
      {busy ? <Spinner small /> : children}
      {!busy && <ChevronRight />}
    </button>
  )
}
