import { Search } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { t } from './join-texts.ts'

const searchPage = definePage('search-team', () => import(`./search-page.tsx`))

export default observer(function JoinTeamPage() {
  return (
    <Page title={t.title}>
      <RowGroup>
        <Row start={<Search />} title={t.search} detail={t.searchDetail} onTap={() => void openPage(searchPage)} />
      </RowGroup>
    </Page>
  )
})
