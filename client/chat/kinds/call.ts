import { callTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import type { Kind, KindFields } from './kind.ts'

const t = texts(callTexts)

const typeOf = ({ attachment }: KindFields) => readRecord(attachment).type

/** The record of a call in its chat. */
export const call: Kind = {
  fits(message) {
    const { messageType } = message
    const isCall = messageType === MessageType.call || messageType === MessageType.oldCall
    return isCall && (typeOf(message) === 1 || typeOf(message) === 2)
  },
  line: message => (typeOf(message) === 2 ? t.video : t.voice),
}
