import type { Writable } from 'node:stream'

const held = new Set<Writable>()

/**
 * Sends a text over the line of a WebSocket. What is written there in one turn of the event loop leaves in one piece:
 * each piece costs as much as storing a message.
 */
export function writeText(line: Writable, text: string): void {
  if (!held.has(line)) {
    if (held.size === 0) setImmediate(release)
    held.add(line)
    line.cork()
  }
  line.write(frameOf(text))
}

function release(): void {
  for (const line of held) line.uncork()
  held.clear()
}

/** With head and text in one, which the library writes apart: Node keeps what leaves in several parts until it clears all of its memory. */
function frameOf(text: string): Buffer {
  const length = Buffer.byteLength(text)
  const head = length < 126 ? 2 : length < 65_536 ? 4 : 10
  const frame = Buffer.allocUnsafe(head + length)
  frame[0] = 0x81
  frame[1] = head === 2 ? length : head === 4 ? 126 : 127
  if (head === 4) frame.writeUInt16BE(length, 2)
  if (head === 10) frame.writeBigUInt64BE(BigInt(length), 2)
  frame.write(text, head)
  return frame
}
