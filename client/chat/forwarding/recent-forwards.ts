import { conversationIdOf, readConversationId } from '#common/im/ids.ts'
import type { ConversationId, ConversationType } from '#common/im/records.ts'
import { readInt, readList, readRecord, readText } from '#common/lenient.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { session } from '#im/session.ts'
import { stored } from '#platform/storage.ts'

const most = 5

const key = () => `recent_forward${session.accountId}`

interface RecentForward {
  /** The account or the team. */
  sessionId: string
  sessionType: ConversationType
  time: number
}

function readForwards(): RecentForward[] {
  return readList(stored.json(key()), item => {
    const { sessionId, sessionType, time } = readRecord(item)
    return { sessionId: readText(sessionId), sessionType: readInt(sessionType) as ConversationType, time: readInt(time) }
  }).filter(({ sessionId, sessionType }) => conversationList.rows.has(conversationIdOf(session.accountId, sessionType, sessionId)))
}

/** The chats that something was forwarded to last, newest first, as far as they are still in the list. */
export const recentForwards = (): ConversationId[] =>
  readForwards().map(({ sessionId, sessionType }) => conversationIdOf(session.accountId, sessionType, sessionId))

export function recordForwards(conversationIds: readonly ConversationId[], time = Date.now()): void {
  const added = conversationIds.map(id => {
    const { type, target } = readConversationId(id)
    return { sessionId: target, sessionType: type, time }
  })
  const earlier = readForwards().filter(
    old => !added.some(({ sessionId, sessionType }) => sessionId === old.sessionId && sessionType === old.sessionType),
  )
  stored.setJson(key(), [...added, ...earlier].slice(0, most))
}
