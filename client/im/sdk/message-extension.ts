import { type Fields, readJsonRecord } from '#common/lenient.ts'
import type { Message } from './types.ts'

const read = new WeakMap<object, Fields>()

/** What stands in the extension of a listed message. Whatever is drawn around a bubble looks there, so it is read once. */
export function readExtension(message: Pick<Message, 'serverExtension'>): Fields {
  if (!message.serverExtension) return {}
  const known = read.get(message) ?? readJsonRecord(message.serverExtension)
  read.set(message, known)
  return known
}
