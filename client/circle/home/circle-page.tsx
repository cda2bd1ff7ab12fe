import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { SquareFeed } from './feeds.tsx'

const t = texts({ title: ['社区', 'Community'] })

/** The posts of the community tab, as a page with a back button. */
export default observer(function CirclePage() {
  return (
    <Page title={t.title}>
      <SquareFeed reloadCount={0} />
    </Page>
  )
})
