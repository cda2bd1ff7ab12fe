import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { PostListView, postList } from '#client/circle/posts/post-list.tsx'
import { ask, dataOf } from '#net/backend.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  noPosts: ['暂时没有推荐内容', 'Nothing to show yet'],
  noFriendsPosts: ['好友还没有发过动态', 'Your friends have not posted anything yet'],
})

/** Tapping the open tab again asks anew. */
function useFeed(call: 'GET /api/circle/feed/square' | 'GET /api/circle/feed/friends', taps: number) {
  const [list] = useState(() => postList(after => dataOf(ask(call, { after }))))
  useEffect(() => {
    if (taps > 0) void list.refresh()
  }, [taps, list])
  return list
}

export const SquareFeed = observer(function SquareFeed({ taps }: { taps: number }) {
  const list = useFeed('GET /api/circle/feed/square', taps)
  return (
    <PostListView list={list} empty={t.noPosts}>
      {post => <PostCard post={post} />}
    </PostListView>
  )
})

export const FriendsFeed = observer(function FriendsFeed({ taps }: { taps: number }) {
  const list = useFeed('GET /api/circle/feed/friends', taps)
  return (
    <PostListView list={list} empty={t.noFriendsPosts}>
      {post => <PostCard post={post} place="friends" />}
    </PostListView>
  )
})
