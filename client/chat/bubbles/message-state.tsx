import { Ban, Check, CheckCheck, CircleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { readersPage } from '#client/chat/receipts/pages.ts'
import { ImCode } from '#common/im/codes.ts'
import { MessageType, TEAM } from '#common/im/records.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Spinner } from '#ui/spinner.tsx'
import css from './message-state.module.css'

const t = texts({
  resend: ['发送失败，点击重发', 'Not sent. Tap to send again'],
  blocked: ['未通过内容审核', 'Kept back by the content filter'],
  read: ['已读', 'Read'],
  unread: ['未读', 'Unread'],
  readBySome: [(percent: number) => `${percent}%已读`, percent => `Read by ${percent}%`],
})

/** The icon beside the user's own message: sending, failed, blocked by the content filter, or read. */
export const MessageState = observer(function MessageState({
  message,
  chat,
  readShare,
}: {
  message: Message
  chat: ChatActions
  readShare?: number
}) {
  // Pictures, videos and files show their upload progress themselves.
  if (message.attachmentUploadState === SendingState.sending && message.messageType !== MessageType.audio) return null
  if (message.sendingState === SendingState.sending) {
    return (
      <span className={css.state} data-late>
        <Spinner small />
      </span>
    )
  }
  if (message.sendingState === SendingState.failed) {
    return (
      <button
        type="button"
        className={css.state}
        data-look="failed"
        aria-label={t.resend}
        title={t.resend}
        onClick={() => void chat.sender.sendAgain(message)}
      >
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
  if (readShare === undefined) return null
  return message.conversationType === TEAM ? (
    <button
      type="button"
      className={css.state}
      data-look={lookOf(readShare)}
      aria-label={nameOf(readShare)}
      onClick={() => void openPage(readersPage, { message })}
    >
      {pictureOf(readShare)}
    </button>
  ) : (
    <span className={css.state} data-look={lookOf(readShare)} role="img" aria-label={nameOf(readShare)}>
      {pictureOf(readShare)}
    </span>
  )
})

const lookOf = (read: number) => (read > 0 ? 'read' : 'unread')
const nameOf = (read: number) => (read === 1 ? t.read : read === 0 ? t.unread : t.readBySome(Math.round(read * 100)))
function pictureOf(read: number): ReactNode {
  if (read === 1) return <CheckCheck />
  return read === 0 ? <Check /> : <i className={css.share} style={{ ['--share' as string]: `${read * 100}%` }} />
}
