import type { Writable } from 'node:stream'

const held = new Set<Writable>()

/** What is written to a stream in one turn of the event loop leaves in one piece: each piece costs as much as storing a message. */
export function writeTogether(stream: Writable): void {
  if (held.has(stream)) return
  if (held.size === 0) setImmediate(release)
  held.add(stream)
  stream.cork()
}

function release(): void {
  for (const stream of held) stream.uncork()
  held.clear()
}
