import { afterList, conversationList } from '#im/conversations/conversation-list.ts'
import { keepFirstScreen } from '#im/first-screen.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'

/** Enough to scroll through until the others are read. */
const chatsShown = 40

/** Whoever leaves the app finds this when they come back. */
export function watchFirstScreen(): void {
  afterList(3000, keep)
  document.addEventListener('visibilitychange', () => document.visibilityState === 'hidden' && keep())
}

function keep(): void {
  if (!conversationList.isWhole || people.state !== 'ready') return
  const chats = conversationList.order.slice(0, chatsShown).flatMap(id => conversationList.rows.get(id) ?? [])
  // Also who has written last in a group, or was invited there.
  const named = [...new Set(JSON.stringify(chats).match(/[\w.-]+/g))]
  keepFirstScreen(session.accountId, {
    chats,
    friends: named.flatMap(id => people.friends.get(id) ?? []),
    users: named.flatMap(id => people.users.get(id) ?? []),
  })
}
