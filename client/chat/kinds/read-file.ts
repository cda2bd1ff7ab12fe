import { readFileAddress } from '#common/files.ts'
import type { FileAttachment } from '#common/im/records.ts'
import { readInt, readRecord, readText } from '#common/lenient.ts'

/** Reads the attachment of a message. Leaves out URLs of other servers: loading them would reveal the reader's IP address. */
export function readFile(value: unknown): FileAttachment {
  const { url, name, ext, size, width, height, duration } = readRecord(value)
  return {
    url: readFileAddress(url) ?? '',
    name: readText(name),
    ext: readText(ext),
    size: readInt(size),
    width: readInt(width),
    height: readInt(height),
    duration: readInt(duration),
  }
}
