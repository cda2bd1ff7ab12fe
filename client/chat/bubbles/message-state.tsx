import { Ban, Check, CheckCheck, CircleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ChatActions } from '#client/chat/page/chat-actions.ts'
import { ImCode } from '#common/im/codes.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Spinner } from '#ui/spinner.tsx'
import css from './message-state.module.css'

const t = texts({
  resend: ['发送失败，点击重发', 'Not sent. Tap to send again'],
  blocked: ['未通过内容审核', 'Kept back by the content filter'],
  read: ['已读', 'Read'],
  unread: ['未读', 'Unread'],
})

/** Beside an own message: on its way, failed, kept back, or read. */
export const MessageState = observer(function MessageState({ message, chat, read }: { message: Message; chat: ChatActions; read?: boolean }) {
  if (message.attachmentUploadState === SendingState.sending) return null
  if (message.sendingState === SendingState.sending) {
    return (
      <span className={css.state} data-late>
        <Spinner small />
      </span>
    )
  }
  if (message.sendingState === SendingState.failed) {
    return (
      <button type="button" className={css.state} data-look="failed" aria-label={t.resend} title={t.resend} onClick={() => void chat.resend(message)}>
        <CircleAlert />
      </button>
    )
  }
  if (message.errorCode === ImCode.contentFilter) {
    return (
      <span className={css.state} data-look="failed" role="img" aria-label={t.blocked} title={t.blocked}>
        <Ban />
      </span>
    )
  }
  if (read === undefined) return null
  return (
    <span className={css.state} data-look={read ? 'read' : 'unread'} role="img" aria-label={read ? t.read : t.unread}>
      {read ? <CheckCheck /> : <Check />}
    </span>
  )
})
