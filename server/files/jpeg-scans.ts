import { open } from 'node:fs/promises'
import { yieldToEventLoop } from '#server/core/scheduling.ts'

const startOfScan = 0xda
const endOfImage = 0xd9

/** Whether the marker begins a segment, whose length follows. Other markers stand alone, or belong to the data of a scan. */
const hasLength = (marker: number) => (marker >= 0xc0 && marker < 0xd0) || (marker > 0xd8 && marker < 0xff)

/** Whether a JPEG has more than `most` scans. Skips whole segments, because metadata can hold a preview with scans of its own. */
export async function hasMoreScans(place: string, most: number): Promise<boolean> {
  const file = await open(place)
  try {
    const buffer = Buffer.alloc(256 * 1024)
    let scans = 0
    for (let position = 0; ; ) {
      const { bytesRead } = await file.read(buffer, { position })
      // End of the file: a marker and its length take four bytes.
      if (bytesRead < 4) return false
      await yieldToEventLoop()
      const bytes = buffer.subarray(0, bytesRead)
      let at = 0
      while (at + 4 <= bytesRead) {
        if (bytes[at] !== 0xff) {
          const next = bytes.indexOf(0xff, at)
          at = next < 0 ? bytesRead : next
          continue
        }
        const marker = bytes.readUInt8(at + 1)
        if (marker === endOfImage) return false
        if (marker === startOfScan && ++scans > most) return true
        at += hasLength(marker) ? 2 + bytes.readUInt16BE(at + 2) : 1
      }
      position += at
    }
  } finally {
    await file.close()
  }
}
