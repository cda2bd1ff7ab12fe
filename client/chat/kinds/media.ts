import { kindTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts(kindTexts)

export const image: Kind = {
  type: MessageType.image,
  line: () => t.image,
  frame: 'none',
}

export const video: Kind = {
  type: MessageType.video,
  line: () => t.video,
  frame: 'none',
}

export const audio: Kind = {
  type: MessageType.audio,
  line: () => t.audio,
}

export const file: Kind = {
  type: MessageType.file,
  line: () => t.file,
  frame: 'none',
}
