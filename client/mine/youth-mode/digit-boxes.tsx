import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import css from './digit-boxes.module.css'
import { passwordLength } from './parent-password.ts'

interface DigitBoxesProps extends Pick<ComponentProps<'input'>, 'ref' | 'autoFocus'> {
  label: string
  value: string
  onChange: (digits: string) => void
}

/** A field for a password of digits, which stay hidden. The browser does not save it, because the child uses the same browser. */
export const DigitBoxes = observer(function DigitBoxes({ label, value, onChange, ...input }: DigitBoxesProps) {
  return (
    <label className={css.digits}>
      {label}
      <span>
        <input
          {...input}
          inputMode="numeric"
          autoComplete="off"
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
