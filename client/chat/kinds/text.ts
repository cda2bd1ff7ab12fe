import { isAiReply, isAnswering } from '#common/ai.ts'
import { tagsToCharacters } from '#common/emoji.ts'
import { MessageType } from '#common/im/records.ts'
import { readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { localizedTextOf } from './announcement.ts'
import type { Kind, KindFields } from './kind.ts'

const t = texts({ answering: ['正在回答…', 'Answering…'] })

export const text: Kind = {
  type: MessageType.text,
  line: message => (isAiReply(message) ? answerLine(message) : tagsToCharacters(localizedTextOf(message))),
  copyText: message => tagsToCharacters(localizedTextOf(message)),
}

/** The text of an AI answer without Markdown. */
function answerLine(message: KindFields): string {
  if (!message.text && isAnswering(message)) return t.answering
  return readText(message.text)
    .replace(/^\s*(#{1,6}|>|[-*+])\s+/gm, '')
    .replace(/\*\*|__|~~|`+/g, '')
}
