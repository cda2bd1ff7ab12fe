import { readRecord, readText } from '#common/lenient.ts'
import { customContent } from './custom-content.ts'
import type { Kind } from './kind.ts'

/** A post from the community that was shared into a chat. */
export const sharedPost: Kind = {
  type: 'custom/circle_share',
  line(message) {
    const { author, content } = readRecord(customContent(message).data)
    const [name, said] = [readText(author).trim(), readText(content).trim()]
    if (!said) return '[社区帖子]'
    return name ? `[社区] ${name}：${said}` : `[社区] ${said}`
  },
  frame: 'none',
}
