import { Lock } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Field } from '#ui/field.tsx'
import { texts } from '#ui/language.ts'
import css from './new-password-fields.module.css'

const t = texts({
  rule: ['密码长度至少6位，需包含大小写字母和数字', 'At least 6 characters, with capital and small letters and digits'],
  repeat: ['确认密码', 'Password again'],
  different: ['两次输入的密码不一样', 'The passwords differ'],
})

interface NewPassword {
  password: string
  repeated: string
  change(fields: { password?: string; repeated?: string }): void
}

interface NewPasswordFieldsProps {
  model: NewPassword
  label: string
  hint: string
  rule?: string
  repeatLabel?: string
  repeatHint: string
}

/** Fields for a new password and its repetition, with the rule for passwords. */
export const NewPasswordFields = observer(function NewPasswordFields(props: NewPasswordFieldsProps) {
  const { model, label, hint, rule = t.rule, repeatLabel = t.repeat, repeatHint } = props
  const { password, repeated } = model
  const common = { type: 'password', autoComplete: 'new-password', start: <Lock /> }
  const [isTyping, setTyping] = useState(true)
  // While the person types, the repetition may still be incomplete. Once they leave the field, both passwords must be equal.
  const isFine = isTyping || repeated === '' ? password.startsWith(repeated) : password === repeated
  return (
    <>
      <Field {...common} label={label} placeholder={hint} value={password} onChange={password => model.change({ password })} />
      <p className={css.rule}>{rule}</p>
      <Field
        {...common}
        label={repeatLabel}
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
