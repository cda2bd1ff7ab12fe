import { observer } from 'mobx-react-lite'
import css from './digit-boxes.module.css'
import { passwordLength } from './parent-password.ts'

interface DigitBoxesProps {
  label: string
  value: string
  onChange: (digits: string) => void
  autoFocus?: boolean
}

/** For a password of digits, which never show. No browser is asked to remember it: the child uses the same one. */
export const DigitBoxes = observer(function DigitBoxes({ label, value, onChange, autoFocus }: DigitBoxesProps) {
  return (
    <label className={css.digits}>
      {label}
      <span>
        <input
          inputMode="numeric"
          autoComplete="off"
          autoFocus={autoFocus}
          value={value}
          onChange={event => onChange(event.target.value.replace(/\D/g, '').slice(0, passwordLength))}
        />
        {Array.from({ length: passwordLength }, (_, place) => (
          <i key={place} data-filled={place < value.length || undefined} data-next={place === value.length || undefined} />
        ))}
      </span>
    </label>
  )
})
