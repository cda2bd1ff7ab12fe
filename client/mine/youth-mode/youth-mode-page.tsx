import { ShieldCheck, ShieldOff, Sprout } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { ProtectionBanner } from '#client/mine/security/protection-banner.tsx'
import { youthMode } from '#im/youth-mode.ts'
import { Note } from '#ui/note.tsx'
import { Page } from '#ui/page.tsx'
import { RowGroup, SwitchRow } from '#ui/rows.tsx'
import { askToTurnOff, askToTurnOn } from './youth-mode-dialogs.tsx'
import { t } from './youth-mode-texts.ts'

export default observer(function YouthModePage() {
  const { isOn } = youthMode
  return (
    <Page title={t.title}>
      <ProtectionBanner ofChild icon={<Sprout />} title={t.title} about={t.about} state={isOn ? t.on : t.off} />
      <RowGroup>
        <SwitchRow
          start={isOn ? <ShieldCheck /> : <ShieldOff />}
          title={t.title}
          detail={isOn ? t.isOn : t.isOff}
          on={isOn}
          // The switch moves only after the person has entered the password.
          onChange={() => void (isOn ? askToTurnOff() : askToTurnOn())}
        />
      </RowGroup>
      <Note amber>
        <span>
          <b>{t.mind}</b>
          <br />
          {t.mindText}
        </span>
      </Note>
    </Page>
  )
})
