import { session } from '#im/session.ts'
import { definePage, openPage, returnToPage } from '#ui/navigation.tsx'
import { circleLists } from './home/circle-lists.ts'
import type { TopicHead } from './topics/open-topic.ts'

export const circlePage = definePage('circle', () => import(`./home/circle-page.tsx`))

export interface PostPageProps {
  postId: string
  /** Opens the comments of the post, too, and scrolls to `focusCommentId`. */
  openComments?: boolean
  focusCommentId?: string
}

/** A single post with its whole text. */
export const postPage = definePage<PostPageProps>('post', () => import(`./post-page/post-page.tsx`))

export interface TopicPageProps {
  topic: TopicHead
  /** The post from which the topic was opened. */
  focusPostId?: string
}

export const topicPage = definePage<TopicPageProps>('topic', () => import(`./topics/topic-page.tsx`))

const userFeedPage = definePage<{ accountId: string }>('user-feed', () => import(`./people/user-feed-page.tsx`))

export const footprintsPage = definePage('footprints', () => import(`./footprints/footprints-page.tsx`))

/** Opens an account's posts. For the person's own account, opens the page with all of their activity in the community. */
export function openPostsOf(accountId: string): void {
  if (accountId === session.accountId) returnToPage(footprintsPage, {})
  else void openPage(userFeedPage, { accountId })
}

export const noticesPage = definePage('circle-notices', () => import(`./notices/notices-page.tsx`))

export interface ComposerPageProps {
  /** The topic that is preselected for the new post. */
  topic?: { id: string; name: string }
}

/** The page for writing a post. `openPage` resolves to `true` once the post is published. */
export const composerPage = definePage<ComposerPageProps, true>('composer', () => import(`./composer/composer-page.tsx`), { hasResult: true })

/** Opens the page for writing a post. Once published, it is at the top of the community tab. */
export async function compose(): Promise<void> {
  if (!(await openPage(composerPage, {}))) return
  circleLists.open('square')
  circleLists.reload()
}
