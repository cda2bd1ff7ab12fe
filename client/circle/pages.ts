import { definePage } from '#ui/navigation.tsx'

interface PostPageProps {
  postId: string
}

/** One post in full. */
export const postPage = definePage<PostPageProps>('post', () => import(`./post-page/post-page.tsx`))
