import type { ReactNode } from 'react'
import css from './round-button.module.css'

interface RoundButtonProps {
  icon: ReactNode
  /** The text below the button. If it is hidden, only screen readers use it. */
  label: string
  isLabelHidden?: boolean
  look?: 'hang-up' | 'accept'
  /** Highlights that the microphone or camera is off. */
  isOff?: boolean
  size?: 'large' | 'small'
  disabled?: boolean
  onTap: () => void
}

/** Lets a long label such as "microphoneIsOn" wrap in a very large font. */
const breakable = (label: string) => label.replace(/([a-z])([A-Z])/g, '$1\u200b$2')

export function RoundButton({ icon, label, isLabelHidden, look, isOff, size, disabled, onTap }: RoundButtonProps) {
  return (
    <button
      type="button"
      className={css.button}
      data-look={look}
      data-off={isOff || undefined}
      data-size={size}
      aria-label={label}
      disabled={disabled}
      onClick={onTap}
    >
      <i>{icon}</i>
      {!isLabelHidden && breakable(label)}
    </button>
  )
}
