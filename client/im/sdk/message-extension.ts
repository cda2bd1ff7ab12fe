import { type Fields, readJsonRecord } from '#common/lenient.ts'
import type { Message } from './types.ts'

const parsed = new WeakMap<object, Fields>()

/** Returns the parsed `serverExtension` of a message. Cached, because each part of a message's row reads it. */
export function readExtension(message: Pick<Message, 'serverExtension'>): Fields {
  if (!message.serverExtension) return {}
  const known = parsed.get(message) ?? readJsonRecord(message.serverExtension)
  parsed.set(message, known)
  return known
}
