import { serviceAccounts } from '#common/accounts.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import { inLanguage, type Text } from '#common/text.ts'
import type { Tx } from '#server/core/database.ts'
import { findLanguage } from '#server/core/languages.ts'
import { storeMessage } from './messages.ts'

type Notice = { title: string } & (
  | { body: string; orderId?: string; afterSaleId?: string; drawId?: string }
  | { card: object; bizType: string; action: string }
)

/**
 * Sends a message from the service itself, and returns its id. Apps that display the order, return or prize draw reload it.
 * `write` gets a function that returns a text in the account's language.
 */
export async function sendNotice(tx: Tx, accountId: string, write: (localize: (text: Text) => string) => Notice): Promise<string> {
  const language = await findLanguage(tx, accountId)
  const notice = write(text => inLanguage(text, language))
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
