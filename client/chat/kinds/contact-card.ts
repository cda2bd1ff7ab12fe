import { readRecord, readText } from '#common/lenient.ts'
import { customContent } from './custom-content.ts'
import type { Kind } from './kind.ts'

export const contactCard: Kind = {
  type: 'custom/contact_card',
  line(message) {
    const name = readText(readRecord(customContent(message).data).name).trim()
    return name ? `[电子名片] ${name}` : '[电子名片]'
  },
  frame: 'none',
}
