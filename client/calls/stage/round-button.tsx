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
      {!isLabelHidden && label}
    </button>
  )
}
