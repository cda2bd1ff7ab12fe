import { CircleStop, RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { isAiReply, isAnswering } from '#common/ai.ts'
import { ImCode } from '#common/im/codes.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import css from './answer-control.module.css'

const t = texts({
  stop: ['停止回答', 'Stop'],
  again: ['重新回答', 'Answer again'],
  gone: ['该消息已撤回或删除', 'The message was removed.'],
  failed: ['模型请求异常', 'AI error'],
})

/** A button beside an AI answer to the user's own question. It stops the answer, or asks for a new one. */
export const AnswerControl = observer(function AnswerControl({ message }: { message: Message }) {
  if (!isAiReply(message) || message.threadReply?.senderId !== im.account) return null
  const stops = isAnswering(message)
  const act = () =>
    attempt(
      () => im.call(stops ? 'stopAIStreamMessage' : 'regenAIMessage', { message: refOf(message) }),
      ({ code }) => (code === ImCode.messageGone ? t.gone : t.failed),
    )
  return (
    <button type="button" className={css.control} aria-label={stops ? t.stop : t.again} onClick={() => void act()}>
      {stops ? <CircleStop /> : <RefreshCw />}
    </button>
  )
})
