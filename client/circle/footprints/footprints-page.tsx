import { Ellipsis, EyeOff, Flag } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { PersonHead } from '#client/circle/people/person-head.tsx'
import { PostCard } from '#client/circle/posts/post-card.tsx'
import { PostRows } from '#client/circle/posts/post-list.tsx'
import type { PostPlace } from '#client/circle/posts/post-menu.tsx'
import { useOnServiceMessage } from '#im/on-service-message.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { LineTabs } from '#ui/line-tabs.tsx'
import { openMenu } from '#ui/menu.tsx'
import { usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PagedListView } from '#ui/paged-list.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import css from './footprints.module.css'
import { Footprints, type PostsTab, type Tab } from './footprints.ts'
import { ReportCard } from './report-card.tsx'

const t = texts({
  title: ['我的足迹', 'My footprints'],
  posts: ['发布', 'Posts'],
  favorites: ['收藏', 'Collected'],
  likes: ['点赞', 'Liked'],
  disliked: ['不感兴趣', 'Not interested'],
  reports: ['我的举报', 'My reports'],
  records: ['更多记录', 'Other lists'],
  dislikedRecords: ['不感兴趣记录', 'Not interested'],
  noposts: ['还没有发布过动态', 'You have not posted anything yet'],
  nofavorites: ['收藏夹还是空的', 'You have not collected anything yet'],
  nolikes: ['还没有点过赞', 'You have not liked anything yet'],
  nodisliked: ['还没有不感兴趣记录', 'Nothing here yet'],
  noreports: ['还没有举报记录', 'You have not reported anything'],
})

const tabs = ['posts', 'favorites', 'likes'] as const satisfies readonly PostsTab[]
const places: Record<PostsTab, PostPlace> = { posts: 'own', favorites: 'marked', likes: 'marked', disliked: 'disliked' }

/** The person's own posts, favorites, likes and reports in the community. */
export default observer(function FootprintsPage() {
  const model = usePageModel(() => new Footprints())
  const { tab, lists, reports } = model
  const { accountId } = session
  const isRecord = tab === 'disliked' || tab === 'reports'
  useOnServiceMessage(() => reports.responses > 0 && reports.reloadAll(), tab === 'reports')
  const openRecords = async (control: Element) => {
    const chosen = await openMenu<Tab>(control, [
      { value: 'disliked', label: t.dislikedRecords, icon: <EyeOff /> },
      { value: 'reports', label: t.reports, icon: <Flag /> },
    ])
    if (chosen) model.open(chosen)
  }
  return (
    <Page title={t.title}>
      <PullToRefresh onRefresh={() => Promise.all([people.refresh(accountId), model.list.refresh()])} />
      <PersonHead accountId={accountId} />
      <div className={css.tabs} data-record={isRecord || undefined}>
        <LineTabs<Tab> tabs={tabs.map(key => ({ key, label: t[key], total: model.count(key) }))} current={tab} onPick={key => model.open(key)} />
        <IconButton label={t.records} onTap={control => void openRecords(control)}>
          <Ellipsis />
        </IconButton>
      </div>
      {isRecord && <h2 className={css.heading}>{t[tab]}</h2>}
      {tab === 'reports' ? (
        <div className={css.reports}>
          <PagedListView list={reports} empty={<Empty icon={<Flag />} text={t.noreports} />}>
            {report => <ReportCard key={report.id} report={report} />}
          </PagedListView>
        </div>
      ) : (
        <PostRows key={tab} list={lists[tab]} empty={t[`no${tab}`]} belongs={model.belongs(tab)} byDay>
          {post => <PostCard post={post} place={places[tab]} />}
        </PostRows>
      )}
    </Page>
  )
})
