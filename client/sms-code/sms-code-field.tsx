import { ShieldCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { Field } from '#ui/field.tsx'
import { type SmsCode, t } from './sms-code.ts'
import css from './sms-code-field.module.css'

/** The field for a code from a text message, with a button to request one. `onSend` calls `code.request` after its own checks. */
export const SmsCodeField = observer(function SmsCodeField({ code, onSend }: { code: SmsCode; onSend: () => void }) {
  const { secondsLeft } = code
  return (
    <Field
      label={t.code}
      placeholder={code.hint}
      inputMode="numeric"
      autoComplete="one-time-code"
      value={code.text}
      error={code.error}
      onChange={text => code.type(text)}
      start={<ShieldCheck />}
      end={
        <button type="button" className={css.send} disabled={secondsLeft > 0} onClick={onSend}>
          {secondsLeft > 0 ? `${secondsLeft}s` : t.send}
        </button>
      }
    />
  )
})
