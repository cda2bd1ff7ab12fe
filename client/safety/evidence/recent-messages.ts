import type { Kind } from '#client/chat/kinds/kind.ts'
import { kindOf, kinds } from '#client/chat/kinds/kinds.ts'
import { succeeded } from '#common/im/codes.ts'
import { imLimits } from '#common/im/limits.ts'
import type { ConversationId } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'

/** False for system messages, which nobody has written. */
function isSaid(message: Message): boolean {
  const { frame }: Kind = kinds[kindOf(message)]
  return frame !== 'middle'
}

/** Loads the latest messages of a chat, oldest first. Messages that the server does not have are left out, as they prove nothing. */
export async function recentMessages(conversationId: ConversationId): Promise<Message[]> {
  const { data, ...result } = await im.getMessagePage({ conversationId, direction: 'older', limit: imLimits.page })
  if (!succeeded(result.code) || !data) throw new Error(failureText(result))
  return data.filter(message => message.messageServerId && isSaid(message))
}
