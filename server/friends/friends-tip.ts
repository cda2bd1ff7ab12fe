import { friendsNowText } from '#common/im/message-texts.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import type { DomainEvents } from '#server/core/events.ts'
import { storeMessage } from '#server/im/messages.ts'

/** Writes the first message into the chat of new friends, so that the chat appears in their lists. */
export async function writeFriendsTip(tx: Tx, { applicant, recipient }: DomainEvents['friendshipMade']): Promise<void> {
  const [text] = friendsNowText
  await storeMessage(tx, { conversationType: P2P, messageType: MessageType.tip, senderId: recipient, receiverId: applicant, text })
}
