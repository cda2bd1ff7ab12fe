import { authorOf } from '#common/ai.ts'
import { type Collection, favouriteOf } from '#common/im/records.ts'
import { readJsonRecord, readText } from '#common/lenient.ts'
import { attempt } from '#im/attempt.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  collected: ['已收藏', 'Collect Success'],
  notCollected: ['收藏不成功', 'It could not be collected'],
})

/** Stored as JSON in `Collection.collectionData`, so that a favourite remains complete when the message or its chat is deleted. */
interface CollectionData {
  message: string
  conversationName: string
  senderName: string
}

export interface Favourite {
  collection: Collection
  /** `undefined` if this version of the app cannot read the message. */
  message: Message | undefined
  conversationName: string
  senderName: string
}

export async function collectMessage(message: Message, session: ChatSession): Promise<void> {
  const data: CollectionData = {
    message: im.messageSerialization(message),
    conversationName: session.title,
    senderName: session.nameOf(authorOf(message)),
  }
  const collection = {
    collectionType: favouriteOf(message.messageType),
    collectionData: JSON.stringify(data),
    uniqueId: message.messageClientId,
  }
  if (await attempt(() => im.call('addCollection', collection), t.notCollected)) showAppToast(t.collected)
}

export function readFavourite(service: Pick<Im, 'messageDeserialization'>, collection: Collection): Favourite {
  const { message, conversationName, senderName } = readJsonRecord(collection.collectionData)
  const read = service.messageDeserialization(readText(message))
  return {
    collection,
    // Removes the chat's id, so that the picture viewer shows only this picture, and not all pictures of the chat.
    message: read && { ...read, conversationId: '' },
    conversationName: readText(conversationName),
    senderName: readText(senderName),
  }
}
