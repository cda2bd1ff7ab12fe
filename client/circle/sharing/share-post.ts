import { runInAction } from 'mobx'
import { chooseChats } from '#client/chat/forwarding/choose-chats.tsx'
import { sendTo } from '#client/chat/messages/sending.ts'
import { type CirclePost, cardOf } from '#common/circle.ts'
import { succeeded } from '#common/im/codes.ts'
import type { ConversationId } from '#common/im/records.ts'
import { ReplyCode } from '#common/reply.ts'
import { requireNetwork } from '#im/away.ts'
import { im } from '#im/sdk/im.ts'
import { ask } from '#net/backend.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  forbidden: ['这条动态不能转发', 'This post cannot be shared'],
  sent: [(count: number) => `已发到 ${count} 个会话`, count => (count === 1 ? 'Sent to 1 chat' : `Sent to ${count} chats`)],
  notSent: ['转发没成功', 'Could not be forwarded'],
})

const mostChats = 50
/** Posts for which somebody is choosing chats right now: a second tap changes nothing. */
const choosing = new Set<string>()

/** Sends a card of the post into chats that the person chooses. */
export async function sharePost(post: CirclePost): Promise<void> {
  if (post.forbidShare === 1 || post.visibility === 'SECRET') return showAppToast(t.forbidden)
  if (choosing.has(post.id)) return
  choosing.add(post.id)
  const chats = await chooseChats({ most: mostChats }).finally(() => choosing.delete(post.id))
  if (!chats || !requireNetwork()) return
  const sent = await sendCards(
    post,
    chats.map(({ conversationId }) => conversationId),
  )
  showAppToast(sent > 0 ? t.sent(sent) : t.notSent)
}

/** Answers how many chats have got it. The post counts as shared once, however many those were. */
export async function sendCards(post: CirclePost, chats: readonly ConversationId[]): Promise<number> {
  const results = await Promise.all(chats.map(chat => sendTo(chat, im.createCustomMessage('分享了一条社区内容', cardOf(post))).result))
  const sent = results.filter(({ code }) => succeeded(code)).length
  if (sent > 0) {
    const { code } = await ask('POST /api/circle/share', { postId: post.id, channel: 'im' })
    if (code === ReplyCode.ok) runInAction(() => post.shareCount++)
  }
  return sent
}
