import type { ReactNode } from 'react'
import css from './button.module.css'
import { useRunning } from './running.ts'
import { Spinner } from './spinner.tsx'

interface ButtonProps {
  children: ReactNode
  /** While what it answers runs, the button shows it and takes no taps. */
  onTap?: () => unknown
  /** What it says meanwhile. */
  meanwhile?: string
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

export function Button({ children, onTap, meanwhile, look = 'full', danger, wide, busy, disabled, type = 'button' }: ButtonProps) {
  const [tap, runs] = useRunning(onTap)
  const isBusy = busy || runs
  return (
    <button
      type={type}
      className={css.button}
      data-look={look}
      data-danger={danger || undefined}
      data-wide={wide || undefined}
      aria-busy={isBusy || undefined}
      // A button that is `disabled` meanwhile would lose the focus for good.
      aria-disabled={isBusy || undefined}
      disabled={disabled && !isBusy}
      onClick={event => (isBusy ? event.preventDefault() : void tap())}
    >
      {isBusy && <Spinner small />}
      {(isBusy && meanwhile) || children}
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
