import { type FileAttachment, MessageType } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'

/** A sticker is sent as a picture whose file name begins with this. */
const fileNamePrefix = 'sticker_'
export const isSticker = ({ name }: Pick<FileAttachment, 'name'>): boolean => name.startsWith(fileNamePrefix)

export type StickerFile = Pick<FileAttachment, 'url' | 'ext' | 'size' | 'width' | 'height'>

/** Creates a message with a sticker. Its picture is on the server already, so nothing is uploaded. */
export function createSticker({ url, ext, size, width, height }: StickerFile): Message {
  const name = `${fileNamePrefix}${Date.now()}${ext && `.${ext}`}`
  return { ...im.createTextMessage(''), messageType: MessageType.image, attachment: { url, name, ext, size, width, height } }
}
