import { CloudOff, Inbox } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from './button.tsx'
import { texts } from './language.ts'
import css from './page-states.module.css'
import { Spinner } from './spinner.tsx'

const t = texts({
  retry: ['重试', 'Try again'],
  failed: ['加载失败', 'Could not load'],
})

/** Where something stands that is loaded: one value, so that flags cannot disagree. */
export type Loaded<Value> = { at: 'loading' } | { at: 'ready'; value: Value } | { at: 'failed'; message: string }

/** Appears late, so that what loads quickly does not flicker. */
export function PageLoading() {
  return (
    <div className={css.loading}>
      <Spinner />
    </div>
  )
}

export function Empty({ icon, text, children }: { icon?: ReactNode; text: string; children?: ReactNode }) {
  return (
    <div className={css.state}>
      <div className={css.picture}>{icon ?? <Inbox />}</div>
      <p>{text}</p>
      {children}
    </div>
  )
}

export const Failed = observer(function Failed({ message, onRetry }: { message?: string; onRetry: () => void }) {
  return (
    <Empty icon={<CloudOff />} text={message || t.failed}>
      <Button look="soft" onTap={onRetry}>
        {t.retry}
      </Button>
    </Empty>
  )
})

/** Draws one of the three: loading, failed with a way to try again, or the value. */
export function LoadedView<Value>({
  state,
  onRetry,
  children,
}: {
  state: Loaded<Value>
  onRetry: () => void
  children: (value: Value) => ReactNode
}) {
  if (state.at === 'loading') return <PageLoading />
  if (state.at === 'failed') return <Failed message={state.message} onRetry={onRetry} />
  return children(state.value)
}
