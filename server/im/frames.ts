import type { Writable } from 'node:stream'
import { deflateSync } from 'node:zlib'

const corked = new Set<Writable>()

/**
 * Writes a text to the TCP connection of a WebSocket. Texts of one turn of the event loop share a system call, which takes as
 * long as storing a message.
 */
export function writeText(stream: Writable, text: string, canUnpack = false): void {
  if (!corked.has(stream)) {
    if (corked.size === 0) setImmediate(uncorkAll)
    corked.add(stream)
    stream.cork()
  }
  stream.write(canUnpack && text.length > longestUncompressed ? compressedFrameOf(text) : frameOf(text))
}

/** Sends what was written, the last connection first. So the receivers get a message before its sender gets the reply. */
function uncorkAll(): void {
  for (const stream of [...corked].reverse()) stream.uncork()
  corked.clear()
}

/** UTF-16 units. Longer texts are compressed for devices that support it. This makes a list of friends 20 times smaller. */
const longestUncompressed = 16 * 1024

function frameOf(text: string): Buffer {
  const [frame, head] = allocateFrame(0x81, Buffer.byteLength(text))
  frame.write(text, head)
  return frame
}

function compressedFrameOf(text: string): Buffer {
  const compressed = deflateSync(text, { level: 1 })
  const [frame, head] = allocateFrame(0x82, compressed.length)
  compressed.copy(frame, head)
  return frame
}

/**
 * Allocates header and content in one buffer. Separate ones, as in the WebSocket library, stay in memory until the next full
 * garbage collection.
 */
function allocateFrame(kind: number, length: number): [frame: Buffer, head: number] {
  const head = length < 126 ? 2 : length < 65_536 ? 4 : 10
  const frame = Buffer.allocUnsafe(head + length)
  frame[0] = kind
  frame[1] = head === 2 ? length : head === 4 ? 126 : 127
  if (head === 4) frame.writeUInt16BE(length, 2)
  if (head === 10) frame.writeBigUInt64BE(BigInt(length), 2)
  return [frame, head]
}
