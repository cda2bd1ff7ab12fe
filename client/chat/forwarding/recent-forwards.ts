import { conversationIdOf, readConversationId } from '#common/im/ids.ts'
import type { ConversationId, ConversationType } from '#common/im/records.ts'
import { readInt, readList, readRecord, readText } from '#common/lenient.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { session } from '#im/session.ts'
import { stored } from '#platform/storage.ts'

const most = 5

const key = () => `recent_forward${session.accountId}` as const

interface RecentForward {
  /** Id of the account or team. */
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

/** The last chats that the user forwarded something to, newest first. Deleted chats are left out. */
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
