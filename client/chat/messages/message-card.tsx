import { Ellipsis } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { PlainContent } from '#client/chat/kinds/plain-content.tsx'
import { openChatAt } from '#client/chat/page/pages.ts'
import { authorOf } from '#common/ai.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import type { Message } from '#im/sdk/types.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { useLongPress } from '#ui/long-press.ts'
import css from './message-card.module.css'

const t = texts({
  more: ['更多', 'More'],
  find: ['定位到聊天', 'Find in chat'],
})

interface ContentCardProps {
  author?: string
  /** The author's name in the chat that the content is from. */
  name: string
  time?: string
  /** Runs on a tap anywhere except on pictures, links and buttons. */
  tap?: { label: string; run: () => void }
  /** Opens a menu, as a long press does. */
  onMore?: () => void
  foot?: ReactNode
  children: ReactNode
}

/** A card that shows the content of a message outside its chat, such as in the favourites. */
export const ContentCard = observer(function ContentCard({ author, name, time, tap, onMore, foot, children }: ContentCardProps) {
  const hold = useLongPress(onMore)
  return (
    <article className={css.card} {...hold}>
      {tap && <button type="button" className={css.tap} aria-label={tap.label} onClick={tap.run} />}
      <header>
        {author && <PersonAvatar accountId={author} size={32} />}
        <div>
          <h2>{name}</h2>
          {time && <time>{time}</time>}
        </div>
        {onMore && (
          <IconButton label={t.more} onTap={onMore}>
            <Ellipsis />
          </IconButton>
        )}
      </header>
      {children}
      {foot && <footer>{foot}</footer>}
    </article>
  )
})

interface MessageCardProps extends Pick<ContentCardProps, 'time' | 'onMore'> {
  message: Message
  session: ChatSession
}

/** A message outside its chat. A tap opens the chat, and scrolls to the message. */
export const MessageCard = observer(function MessageCard({ message, session, ...card }: MessageCardProps) {
  const author = authorOf(message)
  const tap = { label: t.find, run: () => openChatAt(session, message) }
  return (
    <ContentCard {...card} author={author} name={session.nameOf(author)} tap={tap}>
      <PlainContent message={message} />
    </ContentCard>
  )
})
