import { Info, Languages } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { appVersion } from '#common/app-version.ts'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { t } from './settings-texts.ts'
import { SignOutButton } from './sign-out-button.tsx'

const languagePage = definePage('language', () => import(`./language-page.tsx`))

export default observer(function SettingsPage() {
  return (
    <Page title={t.title}>
      <RowGroup>
        <Row start={<Languages />} title={t.language} end={t.languages} onTap={() => void openPage(languagePage)} />
        <Row start={<Info />} title={t.about} end={`V${appVersion.name}`} />
      </RowGroup>
      <SignOutButton />
    </Page>
  )
})
