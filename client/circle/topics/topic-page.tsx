import { ArrowUp, Hash, PenLine } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { composerPage, type TopicPageProps } from '#client/circle/pages.ts'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { Chip } from '#ui/chip.tsx'
import { FloatingButton } from '#ui/floating-button.tsx'
import { texts } from '#ui/language.ts'
import { openPage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PagedListView } from '#ui/paged-list.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { fetchTopics, TopicCover } from './topic-list.tsx'
import { type Order, TopicModel } from './topic-model.ts'
import css from './topics.module.css'

const t = texts({
  title: ['话题主页', 'Topic'],
  counts: [(posts: number, people: number) => `${posts} 条动态 · ${people} 人参与`, (posts, people) => `Posts: ${posts} · people: ${people}`],
  noDescription: ['暂无介绍', 'No description'],
  latest: ['最新', 'Latest'],
  hot: ['热门', 'Popular'],
  none: ['这个话题下还没有内容', 'Nothing here yet'],
  seen: ['刚刚看过', 'Just seen'],
  compose: ['发表动态', 'New post'],
})

export default observer(function TopicPage({ topic, focusPostId }: TopicPageProps) {
  const model = usePageModel(() => new TopicModel(topic.id, focusPostId))
  const { list, order, shown, target, isHighlighted } = model
  const orders: readonly [Order, string][] = [
    ['latest', t.latest],
    ['hot', t.hot],
  ]
  const compose = async () => {
    if (await openPage(composerPage, { topic: { id: topic.id, name: topic.name } })) await list.reloadAll()
  }
  const nothing = <Empty icon={<Hash />} text={t.none} />
  return (
    <Page
      title={t.title}
      background="white"
      floating={
        <>
          {model.offersJump && (
            <button type="button" className={css.seen} onClick={() => void model.jump()}>
              <ArrowUp />
              {t.seen}
            </button>
          )}
          <FloatingButton label={t.compose} onTap={() => void compose()}>
            <PenLine />
          </FloatingButton>
        </>
      }
    >
      <PullToRefresh onRefresh={() => model.refresh()} />
      <TopicHeader topic={topic} />
      <div className={css.orders}>
        {orders.map(([value, label]) => (
          <Chip key={value} on={order === value} onTap={() => model.setOrder(value)}>
            {label}
          </Chip>
        ))}
      </div>
      <div className={css.posts}>
        {shown.length === 0 && list.items.length > 0 && !list.hasMore && nothing}
        <PagedListView list={list} empty={nothing}>
          {(_, index) => {
            const post = shown[index]
            if (!post) return null
            const isTarget = post.id === target
            return (
              <div key={post.id} ref={isTarget ? model.attach : undefined} data-highlighted={(isTarget && isHighlighted) || undefined}>
                <PostCard post={post} place="topic" />
              </div>
            )
          }}
        </PagedListView>
      </div>
    </Page>
  )
})

/** Loads the description and the counts if the topic was opened from a post, which has only its name. */
const TopicHeader = observer(function TopicHeader({ topic }: Pick<TopicPageProps, 'topic'>) {
  const [known, setKnown] = useState(topic)
  useEffect(() => {
    if (topic.postCount !== undefined) return
    const found = (list: { id: string }[]) => list.find(({ id }) => id === topic.id)
    fetchTopics().then(
      list => setKnown({ ...topic, ...found(list) }),
      () => {},
    )
  }, [topic])
  const { name, description, postCount = 0, participantCount = 0 } = known
  return (
    <header className={css.head}>
      <div>
        <TopicCover topic={known} />
        <div>
          <h2>{name}</h2>
          <small>{t.counts(postCount, participantCount)}</small>
        </div>
      </div>
      <p>{description || t.noDescription}</p>
    </header>
  )
})
