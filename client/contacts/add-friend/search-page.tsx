import { Search, SearchX, UserRoundSearch } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { people } from '#im/people/people.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { Chip } from '#ui/chip.tsx'
import { usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty, Failed, PageLoading } from '#ui/page-states.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { SearchField } from '#ui/search-field.tsx'
import { lookupSearchType } from '../friend-api.ts'
import { AddFriendSearch } from './add-friend-search.ts'
import { t } from './add-friend-texts.ts'

export default observer(function SearchPage() {
  const search = usePageModel(() => new AddFriendSearch())
  return (
    <Page title={t.search}>
      <SearchField value={search.text} onChange={text => search.type(text)} placeholder={t.placeholder} onSearch={() => void search.search()} />
      <Result search={search} />
    </Page>
  )
})

const Result = observer(function Result({ search }: { search: AddFriendSearch }) {
  const { keyword, result } = search
  if (!keyword) {
    return <Empty icon={<UserRoundSearch />} text={t.hint} hint={t.hintDetail} />
  }
  if (result.at === 'searching') return <PageLoading />
  if (result.at === 'failed') return <Failed message={result.message} onRetry={() => void search.search()} />
  if (result.at === 'nobody') return <Empty icon={<SearchX />} text={result.message ?? t.nobody} hint={result.message ? undefined : t.hint} />
  if (result.at === 'found') return <FoundPerson accountId={result.accountId} />
  return (
    <RowGroup>
      <Row
        start={<Search />}
        title={lookupSearchType(keyword) === 'phone' ? t.byPhone : t.byAccount}
        detail={keyword}
        onTap={() => void search.search()}
      />
    </RowGroup>
  )
})

const FoundPerson = observer(function FoundPerson({ accountId }: { accountId: string }) {
  return (
    <RowGroup>
      <PersonRow accountId={accountId} detail={t.account(people.numberOf(accountId))} end={<Chip>{t.look}</Chip>} onTap={() => openUser(accountId)} />
    </RowGroup>
  )
})
