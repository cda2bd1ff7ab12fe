import type { ReactNode } from 'react'
import css from './round-button.module.css'

interface RoundButtonProps {
  icon: ReactNode
  /** Beneath it, or only for who cannot see the icon. */
  label: string
  isLabelHidden?: boolean
  look?: 'hang-up' | 'accept'
  /** It stands out that the others do not hear or see me. */
  isOff?: boolean
  size?: 'large' | 'small'
  disabled?: boolean
  onTap: () => void
}

/** "microphoneIsOn" takes two lines when letters are large. */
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
