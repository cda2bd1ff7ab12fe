import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { isRevoked } from '#client/chat/messages/revoked.ts'
import { messageSummary } from '#client/chat/messages/summary.ts'
import type { ChatActions } from '#client/chat/page/chat-actions.ts'
import { t } from '#client/chat/page/chat-texts.ts'
import type { Message } from '#im/sdk/types.ts'
import css from './quote.module.css'
import { quotedMessages, replyReferenceOf } from './quoted-messages.ts'

/** Under a reply: who said what it answers. A tap leads there. */
export const Quote = observer(function Quote({ message, chat }: { message: Message; chat: ChatActions }) {
  const reference = replyReferenceOf(message)
  const id = reference?.messageClientId
  // biome-ignore lint/correctness/useExhaustiveDependencies: the reference is read anew each time, its id tells whether it changed
  useEffect(() => {
    if (reference) quotedMessages.want(reference)
  }, [id])
  if (!reference) return null
  const quoted = quotedMessages.found.get(reference.messageClientId)
  const isGone = quoted === 'gone' || (quoted && isRevoked(quoted))
  const text = isGone ? t.gone : quoted ? `${chat.nameOf(quoted.senderId)} : ${messageSummary(quoted)}` : '…'
  return (
    <button type="button" className={css.quote} disabled={Boolean(isGone)} onClick={() => chat.jumpTo(reference)}>
      <span>{text}</span>
    </button>
  )
})
