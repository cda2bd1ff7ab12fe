import { serviceAccounts } from '#common/accounts.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { storeMessage } from './messages.ts'

/** A title with a body, and what that is about, or with a card. */
type Notice = { title: string } & (
  | { body: string; orderId?: string; afterSaleId?: string; drawId?: string }
  | { card: object; bizType: string; action: string }
)

/** Tells somebody something in their chat with the service itself; pages that it concerns are renewed by it. Answers the message's id. */
export async function sendNotice(tx: Tx, accountId: string, notice: Notice): Promise<string> {
  const { messageServerId } = await storeMessage(tx, {
    conversationType: P2P,
    messageType: MessageType.custom,
    senderId: serviceAccounts.system,
    receiverId: accountId,
    text: notice.title,
    attachment: { type: 'system_notification', ...notice },
  })
  return messageServerId
}
