import { type ReactNode, useState } from 'react'
import css from './button.module.css'
import { Spinner } from './spinner.tsx'

interface ButtonProps {
  children: ReactNode
  /** While what it answers runs, the button shows it and takes no taps. */
  onTap?: () => unknown
  /** full: the page's main action; soft: beside it; plain: text alone; quiet: the same, while there is nothing to do it with; row: small, at the end of a row. */
  look?: 'full' | 'soft' | 'plain' | 'quiet' | 'row'
  /** It takes something away. */
  danger?: boolean
  /** As wide as its surroundings. */
  wide?: boolean
  /** The same, for what runs elsewhere. */
  busy?: boolean
  disabled?: boolean
  type?: 'button' | 'submit'
}

export function Button({ children, onTap, look = 'full', danger, wide, busy, disabled, type = 'button' }: ButtonProps) {
  const [runs, setRuns] = useState(false)
  const isBusy = busy || runs
  const tap = async () => {
    const done = onTap?.()
    if (!(done instanceof Promise)) return
    setRuns(true)
    await done.finally(() => setRuns(false))
  }
  return (
    <button
      type={type}
      className={css.button}
      data-look={look}
      data-danger={danger || undefined}
      data-wide={wide || undefined}
      aria-busy={isBusy || undefined}
      disabled={disabled || isBusy}
      onClick={() => void tap()}
    >
      {isBusy && <Spinner small />}
      {children}
    </button>
  )
}

/** A round target for one icon; the label is for who cannot see it. A menu opens under the control that `onTap` gets. */
export function IconButton({
  label,
  onTap,
  children,
  disabled,
}: {
  label: string
  onTap: (control: Element) => void
  children: ReactNode
  disabled?: boolean
}) {
  return (
    <button type="button" className={css.icon} aria-label={label} title={label} onClick={event => onTap(event.currentTarget)} disabled={disabled}>
      {children}
    </button>
  )
}
