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
  /** The category that each item shows. Missing if all items have the same one. */
  tagOf?: (item: SchoolItem) => string | undefined
  empty: ReactNode
}

/** A list of articles and announcements. A tap opens one. */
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
