import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { readInt, readJsonRecord, readText } from '#common/lenient.ts'
import type { Im, Message } from '#im/sdk/types.ts'

/** Larger files are refused. A hundred of the longest messages need less. */
const mostBytes = 8 * 1024 * 1024

export interface MergedMessage {
  message: Message
  /** The sender's name and picture in the original chat. */
  sender: { name: string; avatar: string }
}

const digestOf = (file: Uint8Array): string => bytesToHex(md5(file))

/** Throws if the file is missing, or is not the one that was sent. */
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

/** The first line has the number of messages. Each further line is a message. */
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
