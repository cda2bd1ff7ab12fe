import { Lock } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Field } from '#ui/field.tsx'
import css from './sign-in.module.css'
import { t } from './sign-in-texts.ts'

interface NewPassword {
  password: string
  repeated: string
  change(fields: { password?: string; repeated?: string }): void
}

interface NewPasswordFieldsProps {
  model: NewPassword
  label: string
  hint: string
  repeatHint: string
}

/** A password that is chosen: with its rule, and a second time against slips. */
export const NewPasswordFields = observer(function NewPasswordFields({ model, label, hint, repeatHint }: NewPasswordFieldsProps) {
  const { password, repeated } = model
  const common = { type: 'password', autoComplete: 'new-password', start: <Lock /> }
  const [isTyping, setTyping] = useState(true)
  // Said at the first wrong letter, while whoever types on is left alone; what is missing at the end, once they stop.
  const isFine = isTyping || repeated === '' ? password.startsWith(repeated) : password === repeated
  return (
    <>
      <Field {...common} label={label} placeholder={hint} value={password} onChange={password => model.change({ password })} />
      <p className={css.note}>{t.rule}</p>
      <Field
        {...common}
        label={t.repeat}
        placeholder={repeatHint}
        value={repeated}
        error={isFine ? undefined : t.different}
        onChange={repeated => {
          setTyping(true)
          model.change({ repeated })
        }}
        onBlur={() => setTyping(false)}
      />
    </>
  )
})
