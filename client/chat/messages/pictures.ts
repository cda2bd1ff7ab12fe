import { frameOf, sentFile } from '#client/chat/bubbles/media.ts'
import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import { readFile } from '#client/chat/kinds/read-file.ts'
import { isRevoked } from '#client/chat/kinds/revoked.ts'
import { isSticker } from '#client/chat/stickers/sticker.ts'
import { openPictures, openVideo, type Viewed } from '#client/media/viewer/viewer.tsx'
import { speakerOf } from '#common/ai.ts'
import { videoCoverUrl } from '#common/files.ts'
import { type ConversationId, MessageType } from '#common/im/records.ts'
import { chatCache } from '#im/chat-cache/chat-cache.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { pause } from '#platform/pause.ts'

export const showsSticker = ({ attachment }: Message): boolean => isSticker(readFile(attachment))

/** Nobody waits longer than this for pictures that they may never turn to. */
const patience = 300
const options = { canShare: true }

/** The latest pictures of a chat, also those that its page has not come to yet. */
async function findPictures(conversationId: ConversationId): Promise<Message[]> {
  // It stands in no chat, but in a merged history.
  if (!conversationId) return []
  const found = im.searchMessages({ conversationId, types: [MessageType.image] }).then(({ data }) => data ?? [])
  return Promise.race([found, pause(patience).then(() => [])])
}

/** What the viewer shows of a message; what was just sent from this device, until `release` is called. */
export function viewed(message: Message): Viewed & { release: () => void } {
  const { messageType, attachment, messageClientId, conversationId } = message
  const file = readFile(attachment)
  const picked = sentFile(message)
  const local = picked && URL.createObjectURL(picked)
  const preview = messageType === MessageType.video ? videoCoverUrl(file.url) : imageThumbnailUrl(file.url, file)
  return {
    ...file,
    local,
    preview: preview || undefined,
    small: () => frameOf(messageClientId),
    get sender() {
      const speaker = speakerOf(message)
      return chatCache.find(conversationId)?.nameOf(speaker) ?? people.nameOf(speaker)
    },
    release: () => local && URL.revokeObjectURL(local),
  }
}

/** Among all that were sent in its chat, and those that are listed beside it, the oldest first. Pictures and stickers are not mixed. */
export async function openPicture(message: Message, listed: readonly Message[] = [message]): Promise<void> {
  const earlier = await findPictures(message.conversationId)
  const unique = new Map([...earlier, ...listed].map(found => [found.messageClientId, found]))
  const shown = [...unique.values()]
    .filter(found => found.messageType === MessageType.image && !isRevoked(found) && showsSticker(found) === showsSticker(message))
    .sort((a, b) => a.createTime - b.createTime)
  const index = shown.findIndex(({ messageClientId }) => messageClientId === message.messageClientId)
  const pictures = shown.map(viewed)
  await openPictures(pictures, Math.max(0, index), options)
  for (const { release } of pictures) release()
}

export async function openFilm(message: Message): Promise<void> {
  const film = viewed(message)
  if (film.local || film.url) await openVideo(film, options)
  film.release()
}
