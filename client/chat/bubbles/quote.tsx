import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { lineOf } from '#client/chat/kinds/kinds.ts'
import { isRevoked } from '#client/chat/kinds/revoked.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import css from './quote.module.css'
import { quotedMessages, replyReferenceOf } from './quoted-messages.ts'

const t = texts({ gone: ['该消息已被撤回或者删除', 'this message have been revoked or deleted'] })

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
  const text = isGone ? t.gone : quoted ? `${chat.session.nameOf(quoted.senderId)} : ${lineOf(quoted)}` : '…'
  return (
    <button type="button" className={css.quote} disabled={Boolean(isGone)} onClick={() => void chat.pages.jumpTo(reference)}>
      <span>{text}</span>
    </button>
  )
})
