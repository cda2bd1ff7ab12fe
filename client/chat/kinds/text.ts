import { tagsToCharacters } from '#common/emoji.ts'
import { MessageType } from '#common/im/records.ts'
import { readText } from '#common/lenient.ts'
import type { Kind } from './kind.ts'

export const text: Kind = {
  type: MessageType.text,
  line: ({ text }) => tagsToCharacters(readText(text)),
  copyText: ({ text }) => tagsToCharacters(readText(text)),
}
