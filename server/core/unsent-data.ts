import type { Writable } from 'node:stream'

/** Unsent bytes of one account. A single device may miss 12 MB while it is away. */
const mostUnsent = 32 * 1024 * 1024

/** By account, until they are closed: a device that has signed out still takes memory. */
const streams = new Map<string, Set<Writable>>()

/** Counts the stream for the account from now on. If too much data waits in all of them, the one with most is disconnected. */
export function limitUnsentData(accountId: string, stream: Writable): void {
  const known = streams.get(accountId) ?? new Set()
  if (!known.has(stream)) {
    streams.set(accountId, known.add(stream))
    stream.once('close', () => {
      known.delete(stream)
      if (known.size === 0) streams.delete(accountId)
    })
  }
  const open = [...known].filter(({ destroyed }) => !destroyed)
  const unsent = open.reduce((sum, { writableLength }) => sum + writableLength, 0)
  if (unsent > mostUnsent) open.toSorted((a, b) => b.writableLength - a.writableLength)[0]?.destroy()
}
