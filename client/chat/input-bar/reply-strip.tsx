import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { authorOf } from '#common/ai.ts'
import { texts } from '#ui/language.ts'
import css from './reply-strip.module.css'

const t = texts({
  reply: [(name: string) => `回复 ${name}`, name => `Reply ${name}`],
  stop: ['取消回复', 'Do not reply'],
})

/** Names the person to whom the next message will reply. */
export const ReplyStrip = observer(function ReplyStrip({ chat: { input, session } }: { chat: ChatActions }) {
  const { replyTarget, isTitled } = input
  if (!replyTarget || isTitled) return null
  return (
    <div className={css.strip}>
      <span>{t.reply(session.nameOf(authorOf(replyTarget)))}</span>
      <button type="button" aria-label={t.stop} onMouseDown={event => event.preventDefault()} onClick={() => input.replyTo(undefined)}>
        <X />
      </button>
    </div>
  )
})
