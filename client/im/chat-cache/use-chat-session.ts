import type { ConversationId } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import { usePageModel } from '#ui/navigation.tsx'
import { chatCache } from './chat-cache.ts'
import type { ChatSession } from './chat-session.ts'

/** Returns the session of a chat, and releases it when the page closes. */
export function useChatSession(conversationId: ConversationId): ChatSession {
  const { session } = usePageModel(() => {
    const session = chatCache.hold(conversationId, im)
    return { session, dispose: () => chatCache.release(session) }
  })
  return session
}
