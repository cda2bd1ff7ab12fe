import { Bell } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { rewritable } from '#client/chat/messages/revoked.ts'
import type { ChatActions } from '#client/chat/page/chat-actions.ts'
import { RichText } from '#client/chat/rich-text/rich-text.tsx'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import css from './bubble.module.css'
import type { Content } from './content.ts'
import { FileCard } from './file-card.tsx'
import { Picture } from './picture.tsx'
import { Video } from './video.tsx'
import { Voice } from './voice.tsx'

const t = texts({
  revoked: ['此消息已撤回', 'Message revoked'],
  writeAgain: [' 重新编辑 >', ' Reedit >'],
  unsupported: ['当前版本暂不支持该消息体', 'Nonsupport message Type'],
})

interface BubbleProps {
  message: Message
  content: Content
  chat: ChatActions
  followed?: boolean
}

/** What was said, in the sender's bubble; pictures and videos stand without one. */
export const Bubble = observer(function Bubble({ message, content, chat, followed }: BubbleProps) {
  if (content.kind === 'image') return <Picture message={message} file={content.file} onOpen={() => chat.openPicture(message)} />
  if (content.kind === 'video') return <Video message={message} file={content.file} />
  if (content.kind === 'file') return <FileCard message={message} file={content.file} />
  return (
    <div
      className={css.bubble}
      data-own={message.isSelf || undefined}
      data-followed={followed || undefined}
      data-quiet={content.kind === 'revoked' || undefined}
    >
      {inside(message, content, chat)}
    </div>
  )
})

function inside(message: Message, content: Content, chat: ChatActions): ReactNode {
  switch (content.kind) {
    case 'text':
      return <RichText text={content.text} mentions={content.mentions} />
    case 'titled':
      return (
        <>
          <strong className={css.title}>{content.title}</strong>
          {content.body && <RichText text={content.body} />}
        </>
      )
    case 'label':
      return <RichText text={content.text} />
    case 'notice':
      return (
        <>
          <strong className={css.title}>
            <Bell /> {content.title || '系统消息'}
          </strong>
          {content.body && <RichText text={content.body} />}
          {content.time && <small className={css.time}>{content.time}</small>}
        </>
      )
    case 'audio':
      return <Voice message={message} file={content.file} />
    case 'revoked':
      return (
        <>
          {t.revoked}
          {rewritable(message) && (
            <button type="button" className={css.again} onClick={() => chat.writeAgain(message)}>
              {t.writeAgain}
            </button>
          )}
        </>
      )
    default:
      return t.unsupported
  }
}
