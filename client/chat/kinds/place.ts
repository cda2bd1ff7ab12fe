import { kindTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: kindTexts.location })

export const place: Kind = { type: MessageType.location, line: () => t.line }
