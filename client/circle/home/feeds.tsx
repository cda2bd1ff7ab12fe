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

/** Loads the list again whenever `turn` changes. */
function useFeed(name: 'square' | 'friends', turn: number) {
  const [feed] = useState(() => new Feed(name))
  useEffect(() => feed.show(), [feed])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new turn loads the list again
  useEffect(() => void feed.list.refresh(), [feed, turn])
  return feed.list
}

export const SquareFeed = observer(function SquareFeed({ turn }: { turn: number }) {
  const list = useFeed('square', turn)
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

export const FriendsFeed = observer(function FriendsFeed({ turn }: { turn: number }) {
  const list = useFeed('friends', turn)
  return (
    <PostListView list={list} empty={t.noFriendsPosts}>
      {post => <PostCard post={post} place="friends" />}
    </PostListView>
  )
})
