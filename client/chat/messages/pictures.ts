import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import type { ViewerPicture } from '#client/media/viewer/viewer.tsx'
import { type FileAttachment, MessageType } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { isRevoked } from './revoked.ts'

/** All pictures of a chat from the oldest on, and the place of one of them. `release` frees those that are not uploaded yet. */
export function picturesOf(newestFirst: readonly Message[], shown: Message): { pictures: ViewerPicture[]; index: number; release: () => void } {
  const messages = newestFirst.filter(message => message.messageType === MessageType.image && !isRevoked(message)).toReversed()
  const local: string[] = []
  const pictures = messages.map(({ attachment, localFile }) => {
    const file = attachment as FileAttachment
    if (file.url || !localFile) return { url: file.url, preview: imageThumbnailUrl(file.url, file) }
    const address = URL.createObjectURL(localFile)
    local.push(address)
    return { url: address }
  })
  const index = messages.findIndex(message => message.messageClientId === shown.messageClientId)
  return { pictures, index: Math.max(0, index), release: () => local.forEach(URL.revokeObjectURL) }
}
