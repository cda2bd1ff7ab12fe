import { Bell, Download, Flag, Info, Languages, LockKeyhole, ShieldAlert, Sprout, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { safetyNotice } from '#client/chat/messages/safety-notice.ts'
import { blacklistPage } from '#client/contacts/blacklist/pages.ts'
import { aboutPage, downloadsPage } from '#client/mine/about/pages.ts'
import { notificationsPage } from '#client/mine/notifications/pages.ts'
import { privacyPage } from '#client/mine/privacy/pages.ts'
import { youthModePage } from '#client/mine/youth-mode/pages.ts'
import { reportPage } from '#client/safety/reports/pages.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import { youthMode } from '#im/youth-mode.ts'
import { confirm } from '#ui/dialogs.tsx'
import { definePage, openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { ActionRow, Row, RowGroup, SwitchRow } from '#ui/rows.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { t } from './settings-texts.ts'
import { SignOutButton } from './sign-out-button.tsx'

const languagePage = definePage('language', () => import(`./language-page.tsx`))

export default observer(function SettingsPage() {
  return (
    <Page title={t.title}>
      <RowGroup>
        <Row start={<Bell />} title={t.notifications} onTap={() => void openPage(notificationsPage)} />
        <Row start={<Flag />} title={t.report} detail={t.reportAbout} onTap={() => void openPage(reportPage, { targetType: 'user' })} />
        <Row start={<UserRoundX />} title={t.blacklist} onTap={() => void openPage(blacklistPage)} />
        <Row start={<LockKeyhole />} title={t.privacy} onTap={() => void openPage(privacyPage)} />
      </RowGroup>
      <RowGroup>
        <SafetyNoticeSwitch />
      </RowGroup>
      <RowGroup>
        <Row start={<Sprout />} title={t.youthMode} end={youthMode.isOn && t.isOn} onTap={() => void openPage(youthModePage)} />
        <Row start={<Languages />} title={t.language} end={t.languages} onTap={() => void openPage(languagePage)} />
        <Row start={<Download />} title={t.download} onTap={() => void openPage(downloadsPage)} />
        <Row start={<Info />} title={t.about} onTap={() => void openPage(aboutPage)} />
      </RowGroup>
      <RowGroup>
        <ActionRow danger onTap={() => void clearChats()}>
          {t.clearChats}
        </ActionRow>
      </RowGroup>
      <SignOutButton />
    </Page>
  )
})

function SafetyNoticeSwitch() {
  const [on, setOn] = useState(safetyNotice.isOn)
  const change = (on: boolean) => {
    safetyNotice.set(on)
    setOn(on)
  }
  return <SwitchRow start={<ShieldAlert />} title={t.safetyNotice} detail={t.safetyNoticeAbout} on={on} onChange={change} />
}

async function clearChats(): Promise<void> {
  if (!(await confirm({ title: t.clearChats, text: t.clearChatsText, ok: t.clear, danger: true }))) return
  if (await attempt(() => im.call('clearHistory'), t.notCleared)) showAppToast(t.cleared)
}
