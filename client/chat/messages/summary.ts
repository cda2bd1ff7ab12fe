import { tagsToCharacters } from '#client/chat/emoji/emoji-table.ts'
import { kindOf, kindTexts } from '#common/im/message-texts.ts'
import { MessageType, type SentMessage } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { customSummary } from './custom-content.ts'
import { titledTextOf } from './titled-text.ts'

const t = texts({
  ...kindTexts,
  videoCall: ['[视频通话]', '[Video Call]'],
  voiceCall: ['[语音通话]', '[Voice Call]'],
  history: ['[聊天记录]', '[Chat history]'],
  unsupported: ['[当前版本暂不支持该消息体]', '[Nonsupport message type]'],
})

/** A message in one line, for lists and replies. */
export function messageSummary(message: Pick<SentMessage, 'messageType' | 'text' | 'attachment'>): string {
  const { messageType, text, attachment } = message
  const kind = kindOf(messageType)
  if (kind) return t[kind]
  if (messageType === MessageType.call || messageType === MessageType.oldCall) {
    const { type } = readRecord(attachment)
    return type === 2 ? t.videoCall : type === 1 ? t.voiceCall : t.unsupported
  }
  if (messageType === MessageType.custom) {
    if (readRecord(attachment).type === 101) return t.history
    const line = titledTextOf(message)?.title ?? customSummary(message)
    if (line) return line
  }
  return text || messageType === MessageType.text ? tagsToCharacters(text) : t.unsupported
}
