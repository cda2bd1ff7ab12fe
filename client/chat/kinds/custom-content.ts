import { MessageType } from '#common/im/records.ts'
import { type Fields, readJsonRecord, readRecord } from '#common/lenient.ts'
import type { KindFields } from './kind.ts'

/** Reads the content of a custom message from its attachment, or else from its text. Returns an empty record if there is none. */
export function customContent({ messageType, text, attachment }: KindFields): Fields {
  if (messageType !== MessageType.custom) return {}
  if (!attachment) return readJsonRecord(text)
  const content = readRecord(attachment)
  return 'raw' in content ? readJsonRecord(content.raw) : content
}
