import { MessageType } from '#common/im/records.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'

export const TITLED_TEXT = 102

export interface TitledText {
  title: string
  body: string
}

/** A text that was sent with a title of its own. */
export function titledTextOf(message: Pick<Message, 'messageType' | 'attachment'>): TitledText | undefined {
  if (message.messageType !== MessageType.custom) return undefined
  const { type, data } = readRecord(message.attachment)
  const { title, body } = readRecord(data)
  return type === TITLED_TEXT && readText(title) ? { title: readText(title), body: readText(body) } : undefined
}
