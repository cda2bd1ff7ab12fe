import { definePage } from '#ui/navigation.tsx'

export interface PostPageProps {
  postId: string
  /** Opens what people say about it, too; `focusCommentId`: what somebody came for. */
  openComments?: boolean
  focusCommentId?: string
}

/** One post in full. */
export const postPage = definePage<PostPageProps>('post', () => import(`./post-page/post-page.tsx`))
