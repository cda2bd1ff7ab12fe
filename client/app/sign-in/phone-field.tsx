import { Smartphone } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { phoneIn } from '#common/accounts.ts'
import { Field } from '#ui/field.tsx'
import { t } from './sign-in-texts.ts'

interface PhoneFieldProps {
  value: string
  onChange: (phone: string) => void
  error?: string
  placeholder?: string
}

/** Takes digits only, and no more than a phone number has. */
export const PhoneField = observer(function PhoneField({ value, onChange, error, placeholder }: PhoneFieldProps) {
  return (
    <Field
      label={t.phone}
      placeholder={placeholder ?? t.phoneHint}
      type="tel"
      inputMode="numeric"
      autoComplete="tel-national"
      value={value}
      error={error}
      onChange={text => onChange(phoneIn(text))}
      start={<Smartphone />}
    />
  )
})
