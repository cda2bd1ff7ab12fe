import { Bell, EyeOff, Flag, Info, KeyRound, Languages, ShieldCheck, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { blacklistPage } from '#client/contacts/blacklist/pages.ts'
import { stealthPage } from '#client/contacts/stealth/pages.ts'
import { permissionsPage } from '#client/media/permissions/pages.ts'
import { notificationsPage } from '#client/mine/notifications/pages.ts'
import { todayBansPage } from '#client/safety/bans/pages.ts'
import { reportPage } from '#client/safety/reports/pages.ts'
import { offerVip } from '#client/wallet/vip/offer-vip.ts'
import { appVersion } from '#common/app-version.ts'
import { people } from '#im/people/people.ts'
import { VipMark } from '#im/people/vip-name-text.tsx'
import { presence } from '#im/presence/presence.ts'
import { session } from '#im/session.ts'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { t } from './settings-texts.ts'
import { SignOutButton } from './sign-out-button.tsx'

const languagePage = definePage('language', () => import(`./language-page.tsx`))

/** Also whoever was a member can show themselves again. */
function openStealth(): void {
  const isOpen = people.badgesOf(session.accountId).vip || presence.stealthAccounts.size > 0
  void (isOpen ? openPage(stealthPage) : offerVip(t.stealthTakesVip))
}

export default observer(function SettingsPage() {
  return (
    <Page title={t.title}>
      <RowGroup>
        <Row start={<Bell />} title={t.notifications} onTap={() => void openPage(notificationsPage)} />
        <Row start={<Flag />} title={t.report} detail={t.reportAbout} onTap={() => void openPage(reportPage, { targetType: 'user' })} />
        <Row start={<UserRoundX />} title={t.blacklist} onTap={() => void openPage(blacklistPage)} />
        <Row
          start={<EyeOff />}
          title={
            <>
              {t.stealth} <VipMark />
            </>
          }
          detail={t.stealthAbout}
          onTap={openStealth}
        />
        <Row start={<KeyRound />} title={t.permissions} onTap={() => void openPage(permissionsPage)} />
      </RowGroup>
      <RowGroup>
        <Row start={<Languages />} title={t.language} end={t.languages} onTap={() => void openPage(languagePage)} />
        <Row start={<ShieldCheck />} title={t.bans} onTap={() => void openPage(todayBansPage)} />
        <Row start={<Info />} title={t.about} end={`V${appVersion.name}`} />
      </RowGroup>
      <SignOutButton />
    </Page>
  )
})
