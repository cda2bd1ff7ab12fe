import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { PostListView, PostRows } from '#client/circle/posts/post-list.tsx'
import { texts } from '#ui/language.ts'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { Banner, BannerCard } from './banner.tsx'
import { Feed } from './feed.ts'

const t = texts({
  noPosts: ['暂时没有推荐内容', 'Nothing to show yet'],
  noFriendsPosts: ['好友还没有发过动态', 'Your friends have not posted anything yet'],
})

/** Loads the list again whenever `reloadCount` changes. */
function useFeed(name: 'square' | 'friends', reloadCount: number) {
  const [feed] = useState(() => new Feed(name))
  useEffect(() => feed.start(), [feed])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new count loads the list again
  useEffect(() => void feed.list.refresh(), [feed, reloadCount])
  return feed.list
}

export const SquareFeed = observer(function SquareFeed({ reloadCount }: { reloadCount: number }) {
  const list = useFeed('square', reloadCount)
  const [banner] = useState(() => new Banner())
  useEffect(() => banner.follow(), [banner])
  const refresh = () => {
    banner.renew()
    return list.refresh()
  }
  return (
    <>
      <PullToRefresh onRefresh={refresh} />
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
  const list = useFeed('friends', reloadCount)
  return (
    <PostListView list={list} empty={t.noFriendsPosts}>
      {post => <PostCard post={post} place="friends" />}
    </PostListView>
  )
})
