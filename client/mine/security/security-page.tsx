import { LockKeyhole, ShieldCheck, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { ProtectionBanner } from './protection-banner.tsx'
import { t } from './security-texts.ts'

const passwordPage = definePage('password', () => import(`./password-page.tsx`))
const cancellationPage = definePage('cancellation', () => import(`./cancellation-page.tsx`))

export default observer(function SecurityPage() {
  return (
    <Page title={t.title}>
      <ProtectionBanner icon={<ShieldCheck />} title={t.centre} about={t.centreAbout} state={t.safe} />
      <RowGroup>
        <Row start={<LockKeyhole />} title={t.password} detail={t.passwordAbout} onTap={() => void openPage(passwordPage)} />
      </RowGroup>
      <RowGroup>
        <Row start={<UserRoundX />} title={t.cancel} detail={t.cancelAbout} onTap={() => void openPage(cancellationPage)} />
      </RowGroup>
    </Page>
  )
})
