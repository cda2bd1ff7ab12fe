import { tagsToCharacters } from '#common/emoji.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: ['[当前版本暂不支持该消息体]', '[Nonsupport message type]'] })

/** A message from another app, or from a newer version of this one. */
export const unknown: Kind = {
  line: ({ text }) => tagsToCharacters(text) || t.line,
}
