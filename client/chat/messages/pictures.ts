import { frameOf } from '#client/chat/bubbles/media.ts'
import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import { isRevoked } from '#client/chat/kinds/revoked.ts'
import { openPictures, type ViewerPicture } from '#client/media/viewer/viewer.tsx'
import { type ConversationId, type FileAttachment, MessageType } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { pause } from '#platform/pause.ts'

/** Nobody waits longer than this for pictures that they may never turn to. */
const patience = 300

/** The latest pictures of a chat, also those that its page has not come to yet. */
async function findPictures(conversationId: ConversationId): Promise<Message[]> {
  // It stands in no chat, but in a merged history.
  if (!conversationId) return []
  const found = im.searchMessages({ conversationId, types: [MessageType.image] }).then(({ data }) => data ?? [])
  return Promise.race([found, pause(patience).then(() => [])])
}

/** The pictures among the messages, oldest first, and the place of one of them. `release` frees those that are not uploaded yet. */
function picturesOf(messages: readonly Message[], shown: Message): { pictures: ViewerPicture[]; index: number; release: () => void } {
  const unique = new Map(messages.map(message => [message.messageClientId, message]))
  const shownOnes = [...unique.values()]
    .filter(message => message.messageType === MessageType.image && !isRevoked(message))
    .sort((a, b) => a.createTime - b.createTime)
  const local: string[] = []
  const pictures = shownOnes.map(({ attachment, localFile, messageClientId }) => {
    const file = attachment as FileAttachment
    const picture = { url: file.url, width: file.width, height: file.height, small: () => frameOf(messageClientId) }
    if (file.url || !localFile) return { ...picture, preview: imageThumbnailUrl(file.url, file) }
    const url = URL.createObjectURL(localFile)
    local.push(url)
    return { ...picture, url }
  })
  const index = shownOnes.findIndex(message => message.messageClientId === shown.messageClientId)
  return { pictures, index: Math.max(0, index), release: () => local.forEach(URL.revokeObjectURL) }
}

/** Among all that were sent in its chat, and those that are listed beside it. */
export async function openPicture(message: Message, listed: readonly Message[] = [message]): Promise<void> {
  const earlier = await findPictures(message.conversationId)
  const { pictures, index, release } = picturesOf([...earlier, ...listed], message)
  void openPictures(pictures, index).finally(release)
}
