import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Progress } from '#ui/progress.tsx'
import css from './media.module.css'

const t = texts({ cancel: ['取消发送', 'Cancel sending'] })

interface SendingProps {
  message: Message
  /** Upload progress from 0 to 1. `undefined` if nothing is being uploaded. */
  fraction: number | undefined
  children: ReactNode
}

/** Shows the upload progress over a file or video, with a button that cancels the upload. */
export const Sending = observer(function Sending({ message, fraction, children }: SendingProps) {
  return (
    <div className={css.sending}>
      {children}
      {fraction !== undefined && (
        <button type="button" className={css.cancel} aria-label={t.cancel} onClick={() => void im.deleteMessages([message])}>
          <Progress fraction={fraction} />
          <X />
        </button>
      )}
    </div>
  )
})
