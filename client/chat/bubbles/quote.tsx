import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { lineOf } from '#client/chat/kinds/kinds.ts'
import { isRevoked } from '#client/chat/kinds/revoked.ts'
import { referredMessages, replyReferenceOf } from '#client/chat/messages/referred-messages.ts'
import { authorOf, isAiAccount } from '#common/ai.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import css from './quote.module.css'

const t = texts({ gone: ['该消息已被撤回或者删除', 'this message have been revoked or deleted'] })

/** The message that a reply refers to, below the reply. A tap scrolls to it. */
export const Quote = observer(function Quote({ message, chat }: { message: Message; chat: ChatActions }) {
  // An AI user answers right below the question, so a quote would only repeat it.
  const reference = isAiAccount(message.senderId) ? undefined : replyReferenceOf(message)
  const id = reference?.messageClientId
  // biome-ignore lint/correctness/useExhaustiveDependencies: the reference is a new object each time, so only its id is compared
  useEffect(() => {
    if (reference) referredMessages.request(reference)
  }, [id])
  if (!reference) return null
  const quoted = referredMessages.found.get(reference.messageClientId)
  const isGone = quoted === 'gone' || (quoted && isRevoked(quoted))
  const text = isGone ? t.gone : quoted ? `${chat.session.nameOf(authorOf(quoted))} : ${lineOf(quoted)}` : '…'
  return (
    <button type="button" className={css.quote} disabled={Boolean(isGone)} onClick={() => void chat.pages.jumpTo(reference)}>
      <span>{text}</span>
    </button>
  )
})
