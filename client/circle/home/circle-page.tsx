import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { SquareFeed } from './feeds.tsx'

const t = texts({ title: ['社区', 'Community'] })

/** The same posts as behind the tab, for who comes from another page and goes back there. */
export default observer(function CirclePage() {
  return (
    <Page title={t.title}>
      <SquareFeed turn={0} />
    </Page>
  )
})
