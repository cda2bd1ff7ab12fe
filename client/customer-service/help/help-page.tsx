import { BookOpen } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openWebsite } from '#client/websites/open-website.ts'
import type { HelpItem } from '#common/help.ts'
import { ask, dataOrThrow } from '#net/backend.ts'
import { ArticleCard } from '#ui/article.tsx'
import { texts } from '#ui/language.ts'
import { LoadedView, useLoaded } from '#ui/loaded.tsx'
import { openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { helpArticlePage } from './pages.ts'

const t = texts({
  title: ['使用帮助', 'Help'],
  none: ['暂无帮助内容', 'There is nothing to read yet'],
})

/** Articles that explain the app. */
export default observer(function HelpPage() {
  const items = useLoaded(() => dataOrThrow(ask('GET /api/common/help-items')))
  return (
    <Page title={t.title}>
      <PullToRefresh onRefresh={() => items.refresh()} />
      <LoadedView of={items}>
        {list =>
          list.length === 0 ? (
            <Empty icon={<BookOpen />} text={t.none} />
          ) : (
            list.map(item => <ArticleCard key={item.id} {...item} cover={item.coverUrl ?? ''} onTap={() => void open(item)} />)
          )
        }
      </LoadedView>
    </Page>
  )
})

const open = ({ id, title, url }: HelpItem) => (url ? openWebsite(url, title) : openPage(helpArticlePage, { articleId: id }))
