import type { SentMessage } from '#common/im/records.ts'
import { readJsonRecord, readRecord, readText } from '#common/lenient.ts'

type Custom = Pick<SentMessage, 'text' | 'attachment'>

/**
 * What a custom message carries: its attachment, also when it comes wrapped as text, else its own text.
 * An empty record when that is no object.
 */
export function customContent({ text, attachment }: Custom): Record<string, unknown> {
  if (!attachment) return readJsonRecord(text)
  const content = readRecord(attachment)
  return 'raw' in content ? readJsonRecord(content.raw) : content
}

/** One line for each kind that the app or its server sends; nothing for a kind that is unknown. */
export function customSummary(message: Custom): string | undefined {
  const { type, ...content } = customContent(message)
  const data = readRecord(content.data)
  const text = (value: unknown) => readText(value).trim()
  switch (type) {
    case 'card': {
      const children = readRecord(content.root).children
      const first = Array.isArray(children) ? children.map(readRecord).find(child => child.type === 'text') : undefined
      return text(first?.text) ? `[卡片内容] ${text(first?.text)}` : '[卡片]'
    }
    case 'circle_share': {
      const [author, said] = [text(data.author), text(data.content)]
      if (!said) return '[社区帖子]'
      return author ? `[社区] ${author}：${said}` : `[社区] ${said}`
    }
    case 'system_notification': {
      const title = text(content.title) || text(readRecord(readRecord(content.card).data).title)
      return title ? `[系统消息] ${title}` : '[系统消息]'
    }
    case 'contact_card':
      return text(data.name) ? `[电子名片] ${text(data.name)}` : '[电子名片]'
    case 'chatSpirit':
      return '[聊天精灵]'
    default:
      return undefined
  }
}
