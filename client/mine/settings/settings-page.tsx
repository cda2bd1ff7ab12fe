import { Info, Languages, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { blacklistPage } from '#client/contacts/blacklist/pages.ts'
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
        <Row start={<UserRoundX />} title={t.blacklist} onTap={() => void openPage(blacklistPage)} />
      </RowGroup>
      <RowGroup>
        <Row start={<Languages />} title={t.language} end={t.languages} onTap={() => void openPage(languagePage)} />
        <Row start={<Info />} title={t.about} end={`V${appVersion.name}`} />
      </RowGroup>
      <SignOutButton />
    </Page>
  )
})
