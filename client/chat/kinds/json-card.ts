import { readRecord, readText } from '#common/lenient.ts'
import { customContent } from './custom-content.ts'
import type { Kind } from './kind.ts'

/** A card whose layout comes with the message. */
export const jsonCard: Kind = {
  type: 'custom/card',
  line(message) {
    const { children } = readRecord(customContent(message).root)
    const first = Array.isArray(children) ? children.map(readRecord).find(({ type }) => type === 'text') : undefined
    const text = readText(first?.text).trim()
    return text ? `[卡片内容] ${text}` : '[卡片]'
  },
  frame: 'none',
}
