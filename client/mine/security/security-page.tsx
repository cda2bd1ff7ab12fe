import { LockKeyhole, ShieldCheck, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import css from './security-page.module.css'
import { t } from './security-texts.ts'

const passwordPage = definePage('password', () => import(`./password-page.tsx`))
const cancellationPage = definePage('cancellation', () => import(`./cancellation-page.tsx`))

export default observer(function SecurityPage() {
  return (
    <Page title={t.title}>
      <header className={css.banner}>
        <ShieldCheck />
        <span>
          <b>{t.centre}</b>
          <small>{t.centreAbout}</small>
        </span>
        <i>{t.safe}</i>
      </header>
      <RowGroup>
        <Row start={<LockKeyhole />} title={t.password} detail={t.passwordAbout} onTap={() => void openPage(passwordPage)} />
      </RowGroup>
      <RowGroup>
        <Row start={<UserRoundX />} title={t.cancel} detail={t.cancelAbout} onTap={() => void openPage(cancellationPage)} />
      </RowGroup>
    </Page>
  )
})
