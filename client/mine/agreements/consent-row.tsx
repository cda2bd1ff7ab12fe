import { observer } from 'mobx-react-lite'
import type { AgreementKind } from '#common/common-info.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './consent-row.module.css'
import { agreementPage } from './pages.ts'

const t = texts({
  read: ['我已阅读并同意', 'I agree to the '],
  user: ['《用户协议》', 'User Agreement'],
  and: ['与', ' and '],
  privacy: ['《隐私政策》', 'Privacy Policy'],
})

/** Stands beneath every form that signs somebody in. */
export const ConsentRow = observer(function ConsentRow({ agreed, onChange }: { agreed: boolean; onChange: (agreed: boolean) => void }) {
  const link = (kind: AgreementKind, text: string) => (
    <button type="button" className={css.link} onClick={() => openPage(agreementPage, { kind })}>
      {text}
    </button>
  )
  return (
    <label className={css.row}>
      <input type="checkbox" checked={agreed} onChange={event => onChange(event.target.checked)} />
      <span>
        {t.read}
        {link('user', t.user)}
        {t.and}
        {link('privacy', t.privacy)}
      </span>
    </label>
  )
})
