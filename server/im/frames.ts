import type { Writable } from 'node:stream'
import { deflateSync } from 'node:zlib'

const held = new Set<Writable>()

/**
 * Sends a text over the line of a WebSocket. What is written there in one turn of the event loop leaves in one piece:
 * each piece costs as much as storing a message.
 */
export function writeText(line: Writable, text: string, packs = false): void {
  if (!held.has(line)) {
    if (held.size === 0) setImmediate(release)
    held.add(line)
    line.cork()
  }
  line.write(packs && text.length > longText ? packedFrameOf(text) : frameOf(text))
}

/** Backwards: a message leaves for its readers before its sender gets the answer. */
function release(): void {
  for (const line of [...held].reverse()) line.uncork()
  held.clear()
}

/** All friends of somebody are a twentieth when they are packed. */
const longText = 16 * 1024

function frameOf(text: string): Buffer {
  const [frame, head] = newFrame(0x81, Buffer.byteLength(text))
  frame.write(text, head)
  return frame
}

function packedFrameOf(text: string): Buffer {
  const packed = deflateSync(text, { level: 1 })
  const [frame, head] = newFrame(0x82, packed.length)
  packed.copy(frame, head)
  return frame
}

/** With head and content in one, which the library writes apart: Node keeps what leaves in several parts until it clears all of its memory. */
function newFrame(kind: number, length: number): [frame: Buffer, head: number] {
  const head = length < 126 ? 2 : length < 65_536 ? 4 : 10
  const frame = Buffer.allocUnsafe(head + length)
  frame[0] = kind
  frame[1] = head === 2 ? length : head === 4 ? 126 : 127
  if (head === 4) frame.writeUInt16BE(length, 2)
  if (head === 10) frame.writeBigUInt64BE(BigInt(length), 2)
  return [frame, head]
}
