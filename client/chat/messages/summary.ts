import { tagsToCharacters } from '#client/chat/emoji/emoji-table.ts'
import { MessageType, type SentMessage } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { customSummary } from './custom-content.ts'
import { titledTextOf } from './titled-text.ts'

const t = texts({
  tip: ['[提醒消息]', '[Tip]'],
  audio: ['[语音]', '[Audio]'],
  image: ['[图片]', '[Image]'],
  video: ['[视频]', '[Video]'],
  notification: ['[通知消息]', '[Notification]'],
  file: ['[文件]', '[File]'],
  location: ['[位置]', '[Location]'],
  videoCall: ['[视频通话]', '[Video Call]'],
  voiceCall: ['[语音通话]', '[Voice Call]'],
  history: ['[聊天记录]', '[Chat history]'],
  unsupported: ['[当前版本暂不支持该消息体]', '[Nonsupport message type]'],
})

const kinds: Partial<Record<SentMessage['messageType'], keyof typeof t>> = {
  [MessageType.tip]: 'tip',
  [MessageType.audio]: 'audio',
  [MessageType.image]: 'image',
  [MessageType.video]: 'video',
  [MessageType.notification]: 'notification',
  [MessageType.file]: 'file',
  [MessageType.location]: 'location',
}

/** A message in one line, for lists and replies. */
export function messageSummary(message: Pick<SentMessage, 'messageType' | 'text' | 'attachment'>): string {
  const { messageType, text, attachment } = message
  const kind = kinds[messageType]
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
