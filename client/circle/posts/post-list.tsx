import { Compass } from 'lucide-react'
import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { Fragment, type ReactNode } from 'react'
import type { CirclePost } from '#common/circle.ts'
import type { ListPage } from '#common/pages.ts'
import { people } from '#im/people/people.ts'
import { Empty } from '#ui/page-states.tsx'
import { PagedList, PagedListView } from '#ui/paged-list.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { formatDay } from '#ui/time.ts'
import css from './post-list.module.css'
import { posts } from './posts.ts'

/** Loads posts page by page, in the server's order. */
export const postList = (ask: (after: string | undefined) => Promise<ListPage<CirclePost>>): PagedList<CirclePost> =>
  new PagedList(async after => {
    const requestedAt = performance.now()
    const { list, next } = await ask(after)
    return { list: posts.mergePosts(list, requestedAt), next }
  })

/**
 * Puts each post that the person publishes at the top of the list, without waiting for the server to send it. Continues until
 * the returned function is called.
 */
export function followPublished(list: PagedList<CirclePost>, belongs: Belongs): () => void {
  return reaction(
    () => posts.published,
    post => {
      if (post && belongs(post) && !list.items.includes(post)) list.replace([post, ...list.items])
    },
  )
}

interface PostListViewProps {
  list: PagedList<CirclePost>
  empty: string
  children: (post: CirclePost, index: number) => ReactNode
}

/** A list of posts that is refreshed when the person pulls it down. Its parent scrolls. */
export const PostListView = observer(function PostListView(props: PostListViewProps) {
  return (
    <>
      <PullToRefresh onRefresh={() => props.list.refresh()} />
      <PostRows {...props} />
    </>
  )
})

/** Tells whether a post still belongs in a list. Any page may have changed it since it was loaded. */
export type Belongs = (post: CirclePost) => boolean

const isWanted: Belongs = post => !posts.isUnwanted(post)

/** Leaves out what the server would no longer send: deleted posts, and those of people who were blocked meanwhile. */
export const shownPosts = ({ items }: PagedList<CirclePost>, belongs = isWanted): CirclePost[] =>
  items.filter(post => !posts.isDeleted(post) && !people.isBlocked(post.author.accountId) && belongs(post))

interface PostRowsProps extends PostListViewProps {
  belongs?: Belongs
  /** Adds a heading above each day. */
  byDay?: boolean
}

/** A list of posts without pull-to-refresh, for pages that have one of their own. */
export const PostRows = observer(function PostRows({ list, empty, belongs, byDay, children }: PostRowsProps) {
  const shown = shownPosts(list, belongs)
  const places = new Map(shown.map((post, index) => [post, index]))
  const nothing = <Empty icon={<Compass />} text={empty} />
  if (shown.length === 0 && list.items.length > 0 && !list.hasMore) return <div className={css.posts}>{nothing}</div>
  return (
    <div className={css.posts}>
      {/* Loads posts two screens ahead. If they came later, all would be drawn in one frame, and scrolling would stutter. */}
      <PagedListView list={list} empty={nothing} ahead="200%">
        {post => {
          const place = places.get(post)
          if (place === undefined) return null
          return (
            <Fragment key={post.id}>
              {byDay && dayOf(post) !== dayOf(shown[place - 1]) && <h2 className={css.day}>{dayOf(post)}</h2>}
              {children(post, place)}
            </Fragment>
          )
        }}
      </PagedListView>
    </div>
  )
})

const dayOf = (post: CirclePost | undefined) => post && formatDay(Date.parse(post.createTime))
