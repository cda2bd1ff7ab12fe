import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import { AgreementLink } from './agreement-link.tsx'
import css from './consent-row.module.css'

const t = texts({
  read: ['我已阅读并同意', 'I agree to the '],
  user: ['《用户协议》', 'User Agreement'],
  and: ['与', ' and '],
  privacy: ['《隐私政策》', 'Privacy Policy'],
})

/** Stands beneath every form that signs somebody in. */
export const ConsentRow = observer(function ConsentRow({ agreed, onChange }: { agreed: boolean; onChange: (agreed: boolean) => void }) {
  return (
    <label className={css.row}>
      <input type="checkbox" checked={agreed} onChange={event => onChange(event.target.checked)} />
      <span>
        {t.read}
        <AgreementLink kind="user">{t.user}</AgreementLink>
        {t.and}
        <AgreementLink kind="privacy">{t.privacy}</AgreementLink>
      </span>
    </label>
  )
})
