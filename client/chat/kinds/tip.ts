import { kindTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: kindTexts.tip })

/** What the app itself remarks in the middle of a chat. */
export const tip: Kind = {
  type: MessageType.tip,
  line: () => t.line,
  frame: 'middle',
}
