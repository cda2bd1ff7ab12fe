import { MessageType } from '#common/im/records.ts'
import { type Fields, readJsonRecord, readRecord } from '#common/lenient.ts'
import type { KindFields } from './kind.ts'

/**
 * The content of a custom message: its attachment, which may be wrapped as JSON text, or else its text. An empty record if that
 * is no object, and for other messages.
 */
export function customContent({ messageType, text, attachment }: KindFields): Fields {
  if (messageType !== MessageType.custom) return {}
  if (!attachment) return readJsonRecord(text)
  const content = readRecord(attachment)
  return 'raw' in content ? readJsonRecord(content.raw) : content
}
