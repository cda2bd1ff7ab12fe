import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { PostListView, PostRows } from '#client/circle/posts/post-list.tsx'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { Banner, BannerCard } from './banner.tsx'
import { circleLists } from './circle-lists.ts'
import css from './circle-tab.module.css'
import { Feed } from './feed.ts'

const t = texts({
  newPosts: ['有新动态', 'New posts'],
  noPosts: ['暂时没有推荐内容', 'Nothing to show yet'],
  noFriendsPosts: ['好友还没有发过动态', 'Your friends have not posted anything yet'],
})

/** Loads the list again whenever `reloadCount` changes. */
function useFeed(name: 'square' | 'friends', reloadCount: number) {
  const [feed] = useState(() => new Feed(name))
  useEffect(() => feed.start(), [feed])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new count loads the list again
  useEffect(() => void feed.list.refresh(), [feed, reloadCount])
  return feed
}

/**
 * A button that appears if there are new posts when the person returns to the tab. If the list is scrolled to the top, the new
 * posts appear at once instead. Must be a child of the scrolling element.
 */
const NewPosts = observer(function NewPosts({ feed }: { feed: Feed }) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const look = () => {
      const frame = place.current?.parentElement
      if (frame && !frame.hidden) void (frame.scrollTop > 0 ? feed.lookForNew() : feed.list.refresh())
    }
    return reaction(() => circleLists.returnCount, look)
  }, [feed])
  const show = () => {
    place.current?.parentElement?.scrollTo({ top: 0 })
    return feed.list.refresh()
  }
  return (
    <div ref={place} className={css.newPosts}>
      {feed.hasNew && <Button onTap={show}>{t.newPosts}</Button>}
    </div>
  )
})

export const SquareFeed = observer(function SquareFeed({ reloadCount }: { reloadCount: number }) {
  const feed = useFeed('square', reloadCount)
  const { list } = feed
  const [banner] = useState(() => new Banner())
  useEffect(() => banner.follow(), [banner])
  const refresh = () => {
    banner.renew()
    return list.refresh()
  }
  return (
    <>
      <PullToRefresh onRefresh={refresh} />
      <NewPosts feed={feed} />
      <PostRows list={list} empty={t.noPosts}>
        {(post, place) => (
          <>
            {place === 1 && <BannerCard banner={banner} />}
            <PostCard post={post} />
          </>
        )}
      </PostRows>
    </>
  )
})

export const FriendsFeed = observer(function FriendsFeed({ reloadCount }: { reloadCount: number }) {
  const feed = useFeed('friends', reloadCount)
  return (
    <>
      <NewPosts feed={feed} />
      <PostListView list={feed.list} empty={t.noFriendsPosts}>
        {post => <PostCard post={post} place="friends" />}
      </PostListView>
    </>
  )
})
