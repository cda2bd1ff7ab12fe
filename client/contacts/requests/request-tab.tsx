import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Empty } from '#ui/page-states.tsx'
import { type PagedList, PagedListView } from '#ui/paged-list.tsx'
import type { RequestEntry } from './request-entries.ts'

interface RequestTabProps<Request> {
  list: PagedList<Request>
  entries: ReadonlyMap<Request, RequestEntry<Request>>
  icon: ReactNode
  empty: string
  hint: string
  children: (entry: RequestEntry<Request>) => ReactNode
}

/** Draws one row for each entry, at the position of its newest request. */
export const RequestTab = observer(function RequestTab<Request>({ list, entries, icon, empty, hint, children }: RequestTabProps<Request>) {
  return (
    <PagedListView list={list} empty={<Empty icon={icon} text={empty} hint={hint} />}>
      {request => {
        const entry = entries.get(request)
        return entry && children(entry)
      }}
    </PagedListView>
  )
})
