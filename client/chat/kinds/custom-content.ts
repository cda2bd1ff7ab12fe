import { MessageType } from '#common/im/records.ts'
import { type Fields, readJsonRecord, readRecord } from '#common/lenient.ts'
import type { Said } from './kind.ts'

/**
 * What a custom message carries: its attachment, also when it comes wrapped as text, else its own text.
 * An empty record when that is no object, and for every other message.
 */
export function customContent({ messageType, text, attachment }: Said): Fields {
  if (messageType !== MessageType.custom) return {}
  if (!attachment) return readJsonRecord(text)
  const content = readRecord(attachment)
  return 'raw' in content ? readJsonRecord(content.raw) : content
}
