import type { ConversationId } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import { people } from '#im/people/people.ts'
import type { Message, SendParams } from '#im/sdk/types.ts'

type PreSendHook = (message: Message, conversationId: ConversationId, params: SendParams) => Promise<Message | undefined>

/** Sees each message before it goes out, and may change it or, with `undefined`, keep it back. */
export const outgoing: { preSendHook: PreSendHook | undefined } = { preSendHook: undefined }

/** The sender's look travels with the message. Their other marks are the service's to write. */
export function stampSenderFields(message: Message): Message {
  const { bubbleStyle } = readJsonRecord(people.user(message.senderId)?.serverExtension)
  if (typeof bubbleStyle !== 'string' || !bubbleStyle) return message
  return { ...message, serverExtension: JSON.stringify({ ...readJsonRecord(message.serverExtension), senderBubble: bubbleStyle }) }
}
