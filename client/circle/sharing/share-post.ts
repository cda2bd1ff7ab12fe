import { runInAction } from 'mobx'
import { chooseChatsToShare, type Receivers, type Shared, share, showShareResult } from '#client/chat/sharing.tsx'
import { posts } from '#client/circle/posts/posts.ts'
import { AuditStatus, type CirclePost, postCardOf } from '#common/circle.ts'
import { ReplyCode } from '#common/reply.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import { ask } from '#net/backend.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  forbidden: ['这条动态不能转发', 'This post cannot be shared'],
  postOf: [(name: string) => `[社区] ${name}的动态`, name => `Post by ${name}`],
})

/** Posts for which the person is choosing chats. Further taps on the share button are ignored. */
const choosing = new Set<string>()

/** Sends a card of the post into chats that the person chooses. */
export async function sharePost(post: CirclePost): Promise<void> {
  if (post.forbidShare === 1 || post.visibility === 'SECRET' || post.auditStatus === AuditStatus.rejected) return showAppToast(t.forbidden)
  if (choosing.has(post.id)) return
  choosing.add(post.id)
  const what = t.postOf(people.nameOf(post.author.accountId))
  const receivers = await chooseChatsToShare(what).finally(() => choosing.delete(post.id))
  if (receivers) showShareResult(await sendCards(post, receivers))
}

/** Sends a card of the post to the chats. The post counts this as one share, even if there are several chats. */
export async function sendCards(post: CirclePost, receivers: Receivers): Promise<Shared> {
  const sent = await share(receivers, () => im.createCustomMessage('分享了一条社区内容', postCardOf(post)))
  if (sent.count > 0) {
    const { code } = await posts.trackChange(post, ask('POST /api/circle/share', { postId: post.id, channel: 'im' }))
    if (code === ReplyCode.ok) runInAction(() => post.shareCount++)
  }
  return sent
}
