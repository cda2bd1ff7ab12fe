import { sendTo } from '#client/chat/messages/sending.ts'
import { succeeded } from '#common/im/codes.ts'
import type { ConversationId } from '#common/im/records.ts'
import { requireNetwork } from '#im/away.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { chooseChats } from './choose-chats.tsx'

const t = texts({
  sent: [(count: number) => `已发到 ${count} 个会话`, count => (count === 1 ? 'Sent to 1 chat' : `Sent to ${count} chats`)],
  notSent: ['转发没成功', 'Could not be forwarded'],
})

const mostChats = 50

/** For what comes from outside of the chats; nothing when the person thought better of it, or nobody can be reached. */
export async function chooseChatsToShare(): Promise<readonly ConversationId[] | undefined> {
  const chats = await chooseChats({ most: mostChats })
  return chats && requireNetwork() ? chats.map(({ conversationId }) => conversationId) : undefined
}

/** A message of its own for each chat. Answers how many have got it. */
export async function share(chats: readonly ConversationId[], makeMessage: () => Message): Promise<number> {
  const results = await Promise.all(chats.map(chat => sendTo(chat, makeMessage()).result))
  return results.filter(({ code }) => succeeded(code)).length
}

export const tellShared = (count: number): void => showAppToast(count > 0 ? t.sent(count) : t.notSent)
