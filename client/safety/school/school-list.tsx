import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { openWebsite } from '#client/websites/open-website.ts'
import type { SchoolItem } from '#common/security-school.ts'
import { ArticleCard } from '#ui/article.tsx'
import { openPage } from '#ui/navigation.tsx'
import { type PagedList, PagedListView } from '#ui/paged-list.tsx'
import { schoolArticlePage } from './pages.ts'

interface SchoolListProps {
  list: PagedList<SchoolItem>
  /** What each one is called; none where all are of one kind. */
  tagOf?: (item: SchoolItem) => string | undefined
  empty: ReactNode
}

/** Articles and announcements, each to be read with a tap. */
export const SchoolList = observer(function SchoolList({ list, tagOf, empty }: SchoolListProps) {
  return (
    <PagedListView list={list} empty={empty}>
      {item => (
        <ArticleCard
          key={item.id}
          tag={tagOf?.(item)}
          title={item.title}
          summary={item.summary}
          date={item.publishDate}
          onTap={() => void open(item)}
        />
      )}
    </PagedListView>
  )
})

const open = ({ id, title, detailPageUrl }: SchoolItem) =>
  detailPageUrl ? openWebsite(detailPageUrl, title) : openPage(schoolArticlePage, { articleId: id })
