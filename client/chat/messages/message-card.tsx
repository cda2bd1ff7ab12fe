import { Ellipsis } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { PlainContent } from '#client/chat/kinds/plain-content.tsx'
import { openChatAt } from '#client/chat/page/pages.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import type { Message } from '#im/sdk/types.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import css from './message-card.module.css'

const t = texts({
  more: ['更多', 'More'],
  find: ['定位到聊天', 'Find in chat'],
})

interface MessageCardProps {
  message: Message
  session: ChatSession
  time: string
  /** Offers what can be done with it. */
  onMore?: () => void
}

/** A single message outside its chat: who said it, when, and what. A tap leads to it. */
export const MessageCard = observer(function MessageCard({ message, session, time, onMore }: MessageCardProps) {
  const { senderId } = message
  return (
    <article className={css.card}>
      <button type="button" className={css.find} aria-label={t.find} onClick={() => openChatAt(session, message)} />
      <header>
        <PersonAvatar accountId={senderId} size={32} />
        <div>
          <h2>{session.nameOf(senderId)}</h2>
          <time>{time}</time>
        </div>
        {onMore && (
          <IconButton label={t.more} onTap={onMore}>
            <Ellipsis />
          </IconButton>
        )}
      </header>
      <PlainContent message={message} />
    </article>
  )
})
