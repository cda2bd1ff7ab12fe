import { Bell } from 'lucide-react'
import { customContent } from '#client/chat/kinds/custom-content.ts'
import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { RichText } from '#client/chat/rich-text.tsx'
import { texts } from '#ui/language.ts'
import { Card } from './card.tsx'
import css from './cards.module.css'

const t = texts({ title: ['系统消息', 'System message'] })

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** A notice from the system account, as text or as a card. */
export function SystemNoticeView({ message }: ViewProps) {
  const { card, ...content } = customContent(message)
  if (card) return <Card payload={card} />
  const [title, body, time] = [content.title, content.body, content.time].map(textOf)
  return (
    <div className={css.notice}>
      <h3>
        <Bell />
        <span>{title || t.title}</span>
      </h3>
      {body && (
        <p>
          <RichText text={body} />
        </p>
      )}
      {time && <time>{time}</time>}
    </div>
  )
}
