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

/** Appears after 200 ms, so that short loading times do not cause flicker. */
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
  /** A smaller line that explains how to add something. */
  hint?: string
  /** A button, such as one that adds the first item. */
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
  /** Disables automatic retries, for a retry that reloads the app. */
  onlyByHand?: boolean
  /** More buttons, beside the one that retries. */
  children?: ReactNode
}

/** Shows an error with a retry button. Also retries automatically when the network returns. */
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
