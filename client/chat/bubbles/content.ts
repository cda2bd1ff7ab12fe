import { customContent, customSummary } from '#client/chat/messages/custom-content.ts'
import { isRevoked } from '#client/chat/messages/revoked.ts'
import { messageSummary } from '#client/chat/messages/summary.ts'
import { titledTextOf } from '#client/chat/messages/titled-text.ts'
import type { Mentions } from '#client/chat/page/chat-actions.ts'
import { readMentions } from '#client/chat/rich-text/mentions.ts'
import { readOwnFile } from '#common/files.ts'
import { type FileAttachment, MessageType } from '#common/im/records.ts'
import { readHttpUrl, readInt, readJsonRecord, readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'

type MediaKind = 'image' | 'video' | 'audio' | 'file'

/** What a message shows. Whatever another app sent becomes one of these. */
export type Content =
  | { kind: 'text'; text: string; mentions: Mentions }
  | { kind: 'titled'; title: string; body: string }
  | { kind: MediaKind; file: FileAttachment }
  | { kind: 'notice'; title: string; body: string; time: string }
  /** In words what has no picture of its own. */
  | { kind: 'label'; text: string }
  | { kind: 'teamNotice' | 'tip' | 'revoked' | 'unsupported' | 'nothing' }

const media: Partial<Record<Message['messageType'], MediaKind>> = {
  [MessageType.image]: 'image',
  [MessageType.video]: 'video',
  [MessageType.audio]: 'audio',
  [MessageType.file]: 'file',
}

export function contentOf(message: Message): Content {
  const { messageType, text } = message
  if (isRevoked(message)) return { kind: 'revoked' }
  const mediaKind = media[messageType]
  if (mediaKind) return { kind: mediaKind, file: readFile(message.attachment) }
  switch (messageType) {
    case MessageType.text:
      return { kind: 'text', text: readText(text), mentions: readMentions(readJsonRecord(message.serverExtension).yxAitMsg) }
    case MessageType.notification:
      return { kind: 'teamNotice' }
    case MessageType.tip:
      return { kind: 'tip' }
    case MessageType.location:
    case MessageType.call:
    case MessageType.oldCall:
      return { kind: 'label', text: messageSummary(message) }
    case MessageType.custom:
      return customView(message)
    default:
      return { kind: 'unsupported' }
  }
}

function customView(message: Message): Content {
  const titled = titledTextOf(message)
  if (titled) return { kind: 'titled', ...titled }
  const content = customContent(message)
  const { type } = content
  if (type === 'chatSpirit') return { kind: 'nothing' }
  if (type === 'system_notification' && !content.card) {
    return { kind: 'notice', title: words(content.title), body: words(content.body), time: words(content.time) }
  }
  if (Object.keys(content).length === 0) return { kind: 'label', text: readText(message.text) || '[非文本消息]' }
  const known = customSummary(message) ?? (type === 101 ? messageSummary(message) : undefined)
  return { kind: 'label', text: known ?? '[不认识的消息类型]' }
}

/** Addresses come from other people: only our own files and web addresses are loaded. */
function readFile(value: unknown): FileAttachment {
  const { url, name, ext, size, width, height, duration } = readRecord(value)
  return {
    url: readOwnFile(url) ?? readHttpUrl(url) ?? '',
    name: readText(name),
    ext: readText(ext),
    size: readInt(size),
    width: readInt(width),
    height: readInt(height),
    duration: readInt(duration),
  }
}

const words = (value: unknown): string => (typeof value === 'string' ? value : '')
