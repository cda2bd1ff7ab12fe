import { Minimize2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { imTexts } from '#im/failure-text.ts'
import { IconButton } from '#ui/button.tsx'
import type { CallProps } from './call-page.tsx'
import css from './call-top.module.css'
import { t } from './texts.ts'

/** The top line of the page: a button that makes the call small, the duration, and one more button. */
export const CallTop = observer(function CallTop({ call, shown, children }: CallProps & { children?: ReactNode }) {
  return (
    <header className={css.top}>
      <IconButton label={t.makeSmall} onTap={() => shown.shrink()}>
        <Minimize2 />
      </IconButton>
      <CallState call={call} />
      {children}
    </header>
  )
})

/** The duration of the call, or what it is waiting for. */
export const CallState = observer(function CallState({ call }: Pick<CallProps, 'call'>) {
  const { status, isFlowing, seconds } = call
  if (status !== 'connected') return <span>{t.waiting}</span>
  return isFlowing ? <time>{formatPlayTime(seconds * 1000)}</time> : <span role="status">{imTexts.connecting}</span>
})
