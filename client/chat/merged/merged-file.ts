import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { type KindName, kindOf, lineOf } from '#client/chat/kinds/kinds.ts'
import { readFile } from '#client/chat/kinds/read-file.ts'
import { readOwnFile } from '#common/files.ts'
import { readInt, readJsonRecord, readText } from '#common/lenient.ts'
import { newMessage } from '#im/sdk/messages.ts'
import type { Im, Message } from '#im/sdk/types.ts'

export const mostMerged = 100
/** A hundred of the longest messages take less. */
const mostBytes = 8 * 1024 * 1024

export interface Sender {
  name: string
  avatar: string
}

export interface MergedMessage {
  message: Message
  sender: Sender
}

/** A line that says how many there are, and one for each message with its sender. */
export function writeMerged(messages: readonly MergedMessage[], im: Pick<Im, 'messageSerialization'>): Uint8Array<ArrayBuffer> {
  const lines = messages.map(({ message, sender: { name, avatar } }) => {
    // What else the message carries is for its readers alone, or for this device.
    const serverExtension = JSON.stringify({ mergedMessageNickKey: name, mergedMessageAvatarKey: avatar || null })
    return im.messageSerialization({ ...message, serverExtension, localExtension: undefined, threadReply: undefined })
  })
  const header = JSON.stringify({ version: 0, terminal: 6, message_count: lines.length })
  return new TextEncoder().encode([header, ...lines].join('\n'))
}

export const digestOf = (file: Uint8Array): string => bytesToHex(md5(file))

/** Throws when the file is not there, or not the one that was sent. */
export async function fetchMerged(
  url: string,
  digest: string,
  im: Pick<Im, 'messageDeserialization'>,
  signal: AbortSignal,
): Promise<MergedMessage[]> {
  if (!url) throw new Error('no file of ours')
  const response = await fetch(url, { signal })
  if (!response.ok) throw new Error(`status ${response.status}`)
  if (readInt(response.headers.get('content-length')) > mostBytes) throw new Error('too large')
  const file = new Uint8Array(await response.arrayBuffer())
  if (digest && digestOf(file) !== digest.toLowerCase()) throw new Error('another file')
  return readMerged(new TextDecoder().decode(file), im)
}

/** Whoever has made the file can write anything into it: nothing in it speaks for the service, and nothing leads out of our storage. */
export function readMerged(text: string, im: Pick<Im, 'messageDeserialization'>): MergedMessage[] {
  const [header, ...lines] = text.split('\n', mostMerged + 1)
  const messages = lines.flatMap(line => {
    const written = im.messageDeserialization(line)
    if (!written) return []
    const { mergedMessageNickKey, mergedMessageAvatarKey } = readJsonRecord(written.serverExtension)
    const sender = { name: readText(mergedMessageNickKey) || written.senderId, avatar: readOwnFile(mergedMessageAvatarKey) ?? '' }
    return [{ message: harmless(written), sender }]
  })
  if (readJsonRecord(header).message_count === undefined || messages.length === 0) throw new Error('no messages')
  return messages
}

const ofTheService: readonly KindName[] = ['systemNotice', 'jsonCard', 'spiritSignal', 'teamNotice', 'tip']
const withFile: readonly KindName[] = ['image', 'video', 'audio', 'file']

function harmless({ senderId, createTime, messageType, text, attachment }: Message): Message {
  const said = { messageType, text, attachment }
  const kind = kindOf(said)
  if (ofTheService.includes(kind)) return newMessage(senderId, createTime, { text: lineOf(said), isSelf: false })
  const file = readFile(attachment)
  const checked = withFile.includes(kind) ? { ...file, url: readOwnFile(file.url) ?? '' } : attachment
  return newMessage(senderId, createTime, { messageType, text, attachment: checked, isSelf: false })
}
