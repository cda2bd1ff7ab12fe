import { Settings } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { profilePage } from '#client/mine/profile/pages.ts'
import { settingsPage } from '#client/mine/settings/pages.ts'
import { SignOutButton } from '#client/mine/settings/sign-out-button.tsx'
import { AccountNumber } from '#im/people/account-number.tsx'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { session } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import css from './mine-tab.module.css'
import { OnlineChip } from './online-chip.tsx'
import { OwnQrButton } from './own-qr-button.tsx'

const t = texts({
  settings: ['系统设置', 'Settings'],
  settingsAbout: ['应用设置', 'Language, version and more'],
})

export const MineTab = observer(function MineTab() {
  return (
    <div className={css.tab}>
      <OwnCard />
      <RowGroup coloured>
        <Row start={<Settings />} title={t.settings} detail={t.settingsAbout} onTap={() => void openPage(settingsPage)} />
      </RowGroup>
      <SignOutButton />
    </div>
  )
})

const OwnCard = observer(function OwnCard() {
  const { accountId } = session
  return (
    <header className={css.card}>
      <div className={css.state}>
        <OnlineChip />
      </div>
      <button type="button" className={css.who} onClick={() => void openPage(profilePage)}>
        <PersonAvatar accountId={accountId} size={68} />
        <b>{people.nameOf(accountId)}</b>
      </button>
      <div className={css.number}>
        <AccountNumber accountId={accountId} />
        <OwnQrButton />
      </div>
      {people.user(accountId)?.sign && <q>{people.user(accountId)?.sign}</q>}
    </header>
  )
})
