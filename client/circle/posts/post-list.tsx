import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { CirclePage, CirclePost } from '#common/circle.ts'
import { Empty } from '#ui/page-states.tsx'
import { PagedList, PagedListView } from '#ui/paged-list.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import css from './post-list.module.css'
import { byPosition, posts } from './posts.ts'

/** Posts in the order of the service. */
export const postList = (ask: (after: string | undefined) => Promise<CirclePage>): PagedList<CirclePost> =>
  new PagedList(byPosition(ask, found => posts.take(found)))

interface PostListViewProps {
  list: PagedList<CirclePost>
  empty: string
  children: (post: CirclePost, index: number) => ReactNode
}

/** Stands in what scrolls; pulling it down asks anew. */
export const PostListView = observer(function PostListView({ list, empty, children }: PostListViewProps) {
  const { items, hasMore } = list
  const allGone = items.length > 0 && !hasMore && items.every(post => posts.isGone(post))
  const nothing = <Empty text={empty} />
  return (
    <>
      <PullToRefresh onRefresh={() => list.refresh()} />
      {allGone ? (
        nothing
      ) : (
        <div className={css.posts}>
          <PagedListView list={list} empty={nothing}>
            {(post, index) => <Kept key={`${post.id} ${index}`} post={post} draw={() => children(post, index)} />}
          </PagedListView>
        </div>
      )}
    </>
  )
})

const Kept = observer(function Kept({ post, draw }: { post: CirclePost; draw: () => ReactNode }) {
  return posts.isGone(post) ? null : draw()
})
