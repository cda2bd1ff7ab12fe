import { CloudOff, Inbox } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect } from 'react'
import { onNetworkBack } from '#platform/network.ts'
import { Button } from './button.tsx'
import { texts } from './language.ts'
import css from './page-states.module.css'
import { Spinner } from './spinner.tsx'

const t = texts({
  retry: ['重试', 'Try again'],
  failed: ['加载失败', 'Could not load'],
})

/** Appears late, so that what loads quickly does not flicker. */
export function PageLoading() {
  return (
    <div className={css.loading}>
      <Spinner />
    </div>
  )
}

interface EmptyProps {
  icon?: ReactNode
  text: string
  /** A quieter line: how something gets here. */
  hint?: string
  /** One button to begin with. */
  children?: ReactNode
}

export function Empty({ icon, text, hint, children }: EmptyProps) {
  return (
    <div className={css.state}>
      <div className={css.picture}>{icon ?? <Inbox />}</div>
      <p>{text}</p>
      {hint && <small>{hint}</small>}
      {children}
    </div>
  )
}

interface FailedProps {
  message?: string
  onRetry: () => void
  /** Another try would interrupt other things. */
  onlyByHand?: boolean
  /** Another way out. */
  children?: ReactNode
}

/** Tries again by itself once the network is back. */
export const Failed = observer(function Failed({ message, onRetry, onlyByHand, children }: FailedProps) {
  useEffect(() => (onlyByHand ? undefined : onNetworkBack(onRetry)), [onRetry, onlyByHand])
  return (
    <Empty icon={<CloudOff />} text={message || t.failed}>
      <Button look="soft" onTap={onRetry}>
        {t.retry}
      </Button>
      {children}
    </Empty>
  )
})
