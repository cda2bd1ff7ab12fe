import { session } from '#im/session.ts'
import { definePage, openPage, returnToPage } from '#ui/navigation.tsx'
import { circleLists } from './home/circle-lists.ts'
import type { TopicHead } from './topics/open-topic.ts'

export const circlePage = definePage('circle', () => import(`./home/circle-page.tsx`))

export interface PostPageProps {
  postId: string
  /** Opens what people say about it, too; `focusCommentId`: what somebody came for. */
  openComments?: boolean
  focusCommentId?: string
}

/** One post in full. */
export const postPage = definePage<PostPageProps>('post', () => import(`./post-page/post-page.tsx`))

export interface TopicPageProps {
  topic: TopicHead
  /** The post that somebody came from. */
  focusPostId?: string
}

export const topicPage = definePage<TopicPageProps>('topic', () => import(`./topics/topic-page.tsx`))

const userFeedPage = definePage<{ accountId: string }>('user-feed', () => import(`./people/user-feed-page.tsx`))

export const footprintsPage = definePage('footprints', () => import(`./footprints/footprints-page.tsx`))

/** What somebody has posted; one's own stands with everything else that one did in the circle. */
export function openPostsOf(accountId: string): void {
  if (accountId === session.accountId) returnToPage(footprintsPage, {})
  else void openPage(userFeedPage, { accountId })
}

export const noticesPage = definePage('circle-notices', () => import(`./notices/notices-page.tsx`))

export interface ComposerPageProps {
  /** It begins with this one. */
  topic?: { id: string; name: string }
}

/** A new post; `true` when it was published. */
export const composerPage = definePage<ComposerPageProps, true>('composer', () => import(`./composer/composer-page.tsx`), { answers: true })

/** A post about anything, from wherever somebody is: it stands on top when they come to the tab. */
export async function compose(): Promise<void> {
  if (!(await openPage(composerPage, {}))) return
  circleLists.open('square')
  circleLists.renew()
}
