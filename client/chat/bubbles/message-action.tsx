import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '#ui/spinner.tsx'
import css from './message-action.module.css'

interface MessageActionProps {
  children: ReactNode
  /** It is over: nobody is called upon any more. */
  quiet?: boolean
  busy?: boolean
  onTap?: () => void
}

/** What can be done with a message, right under it. */
export function MessageAction({ children, quiet, busy, onTap }: MessageActionProps) {
  return (
    <button type="button" className={css.action} data-quiet={quiet || undefined} disabled={busy || !onTap} onClick={onTap}>
      {busy ? <Spinner small /> : children}
      {!busy && <ChevronRight />}
    </button>
  )
}
