import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { PostListView, PostRows, postList } from '#client/circle/posts/post-list.tsx'
import { ask, dataOf } from '#net/backend.ts'
import { texts } from '#ui/language.ts'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { Banner, BannerCard } from './banner.tsx'

const t = texts({
  noPosts: ['暂时没有推荐内容', 'Nothing to show yet'],
  noFriendsPosts: ['好友还没有发过动态', 'Your friends have not posted anything yet'],
})

/** `turn` grows when it should ask anew. */
function useFeed(call: 'GET /api/circle/feed/square' | 'GET /api/circle/feed/friends', turn: number) {
  const [list] = useState(() => postList(after => dataOf(ask(call, { after }))))
  useEffect(() => {
    if (turn > 0) void list.refresh()
  }, [turn, list])
  return list
}

export const SquareFeed = observer(function SquareFeed({ turn }: { turn: number }) {
  const list = useFeed('GET /api/circle/feed/square', turn)
  const [banner] = useState(() => new Banner())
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
  const list = useFeed('GET /api/circle/feed/friends', turn)
  return (
    <PostListView list={list} empty={t.noFriendsPosts}>
      {post => <PostCard post={post} place="friends" />}
    </PostListView>
  )
})
