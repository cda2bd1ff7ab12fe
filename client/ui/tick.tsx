import { Check } from 'lucide-react'
import css from './tick.module.css'

/** The round checkbox of a row. */
export function Tick({ on }: { on: boolean }) {
  return (
    <i className={css.tick} data-on={on || undefined}>
      {on && <Check />}
    </i>
  )
}
