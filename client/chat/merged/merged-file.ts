import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { readInt, readJsonRecord, readText } from '#common/lenient.ts'
import type { Im, Message } from '#im/sdk/types.ts'

/** A hundred of the longest messages take less. */
const mostBytes = 8 * 1024 * 1024

export interface MergedMessage {
  message: Message
  /** As they were called in their chat. */
  sender: { name: string; avatar: string }
}

const digestOf = (file: Uint8Array): string => bytesToHex(md5(file))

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

/** After a line that says how many there are, one for each message. */
function readMerged(text: string, im: Pick<Im, 'messageDeserialization'>): MergedMessage[] {
  const [header, ...lines] = text.split('\n')
  const messages = lines.flatMap(line => {
    const message = im.messageDeserialization(line)
    if (!message) return []
    const { mergedMessageNickKey: name, mergedMessageAvatarKey: avatar } = readJsonRecord(message.serverExtension)
    return [{ message: { ...message, isSelf: false }, sender: { name: readText(name), avatar: readText(avatar) } }]
  })
  if (readJsonRecord(header).message_count === undefined || messages.length === 0) throw new Error('no messages')
  return messages
}
