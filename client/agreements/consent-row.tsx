import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { texts } from '#ui/language.ts'
import { AgreementLink } from './agreement-link.tsx'
import css from './consent-row.module.css'

const t = texts({
  read: ['我已阅读并同意', 'I agree to the '],
  user: ['《用户协议》', 'User Agreement'],
  and: ['与', ' and '],
  privacy: ['《隐私政策》', 'Privacy Policy'],
})

interface AgreeingProps {
  agreed: boolean
  onChange: (agreed: boolean) => void
}

/** The checkbox for the user agreement and the privacy policy, below the forms for signing in and registering. */
export const ConsentRow = observer(function ConsentRow(agreeing: AgreeingProps) {
  return (
    <AgreeRow {...agreeing}>
      <AgreementLink kind="user">{t.user}</AgreementLink>
      {t.and}
      <AgreementLink kind="privacy">{t.privacy}</AgreementLink>
    </AgreeRow>
  )
})

/** A checkbox to accept the agreements that `children` links to, such as before a purchase. */
export const AgreeRow = observer(function AgreeRow({ agreed, onChange, children }: AgreeingProps & { children: ReactNode }) {
  return (
    <label className={css.row}>
      <input type="checkbox" checked={agreed} onChange={event => onChange(event.target.checked)} />
      <span>
        {t.read}
        {children}
      </span>
    </label>
  )
})
