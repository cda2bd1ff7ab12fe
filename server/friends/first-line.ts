import { MessageType, P2P } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import type { DomainEvents } from '#server/core/events.ts'
import { storeMessage } from '#server/im/messages.ts'

/** New friends find each other in their chats: what was asked, which the other one has read already, and the answer. */
export async function writeFirstWords(tx: Tx, { applicant, recipient, postscript }: DomainEvents['friendshipMade']): Promise<void> {
  const text = { conversationType: P2P, messageType: MessageType.text } as const
  if (postscript) {
    await storeMessage(tx, { ...text, senderId: applicant, receiverId: recipient, text: postscript, messageConfig: { unreadEnabled: false } })
  }
  await storeMessage(tx, { ...text, senderId: recipient, receiverId: applicant, text: '我们已经是好友了，现在可以开始聊天了' })
}
