import { chinaDayStart } from '#common/china-time.ts'
import { MessageType, P2P, type SentMessage } from '#common/im/records.ts'
import { inLanguage, type Text } from '#common/text.ts'
import { info } from '#server/common-info/content.ts'
import type { Tx } from '#server/core/database.ts'
import { findLanguage } from '#server/core/languages.ts'
import { p2pChat } from '#server/im/chats.ts'
import { isByDevice, storeMessage } from '#server/im/messages.ts'

const confirmationWith = ([hours, englishHours]: Text): Text => [
  `消息已收到，会为你保留。客服的服务时间是 ${hours}，会在这里回复你。`,
  `Your message has arrived, and is kept. Somebody answers here from ${englishHours}.`,
]

/** Answers a person's first message of a day to customer service, because an agent may take hours. */
export async function confirmFirstMessage(tx: Tx, { senderId, receiverId, messageServerId }: SentMessage): Promise<void> {
  const earlier = await tx
    .selectFrom('messages')
    .select('id')
    .where('chat', '=', p2pChat(senderId, receiverId).key)
    .where('createTime', '>=', chinaDayStart(tx.now))
    .where('id', '!=', Number(messageServerId))
    .where(isByDevice)
    .limit(1)
    .execute()
  if (earlier.length > 0) return
  await storeMessage(tx, {
    conversationType: P2P,
    messageType: MessageType.text,
    senderId: receiverId,
    receiverId: senderId,
    text: inLanguage(confirmationWith(info.contact.contactInfo), await findLanguage(tx, senderId)),
    // Keeps the person's question as the last message in the agent's list of chats.
    messageConfig: { unreadEnabled: false, lastMessageUpdateEnabled: false },
  })
}
