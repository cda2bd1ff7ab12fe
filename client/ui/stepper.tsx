import { Minus, Plus } from 'lucide-react'
import { IconButton } from './button.tsx'
import { texts } from './language.ts'
import css from './stepper.module.css'

const t = texts({
  less: ['减少', 'Less'],
  more: ['增加', 'More'],
})

interface StepperProps {
  from: number
  to: number
  value: number
  onChange: (value: number) => void
}

/** A small number with buttons that change it by one. */
export function Stepper({ from, to, value, onChange }: StepperProps) {
  return (
    <span className={css.stepper}>
      <IconButton label={t.less} disabled={value <= from} onTap={() => onChange(value - 1)}>
        <Minus />
      </IconButton>
      <b aria-live="polite">{value}</b>
      <IconButton label={t.more} disabled={value >= to} onTap={() => onChange(value + 1)}>
        <Plus />
      </IconButton>
    </span>
  )
}
