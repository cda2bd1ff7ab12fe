import { Bell } from 'lucide-react'
import { RichText } from '#client/chat/rich-text/rich-text.tsx'
import { customContent } from './custom-content.ts'
import type { ViewProps } from './kind.ts'
import css from './kinds.module.css'
import { systemNotice } from './system-notice.ts'

export function SystemNoticeView({ message }: ViewProps) {
  const content = customContent(message)
  if (content.card) return <RichText text={systemNotice.line(message)} />
  const [title, body, time] = [content.title, content.body, content.time].map(value => (typeof value === 'string' ? value : ''))
  return (
    <>
      <strong className={css.title}>
        <Bell /> {title || '系统消息'}
      </strong>
      {body && <RichText text={body} />}
      {time && <small className={css.time}>{time}</small>}
    </>
  )
}
