import type { ReactNode } from 'react'
import { useBusyAction } from './busy-action.ts'
import css from './button.module.css'
import { Spinner } from './spinner.tsx'

interface ButtonProps {
  children: ReactNode
  /** If it returns a promise, the button shows a spinner and ignores taps until it settles. */
  onTap?: () => unknown
  busyLabel?: string
  /**
   * full: the main action of a page. soft: a secondary action. plain: only text. quiet: like plain, but grey. row: small, at
   * the end of a list row.
   */
  look?: 'full' | 'soft' | 'plain' | 'quiet' | 'row'
  /** The action deletes or ends something. */
  danger?: boolean
  /** As wide as its container. */
  wide?: boolean
  /** Shows the spinner during work that `onTap` does not wait for. */
  busy?: boolean
  disabled?: boolean
  /** Looks disabled, because the form is not complete. A tap still works, and has to say what is missing. */
  incomplete?: boolean
  type?: 'button' | 'submit'
}

export function Button({ children, onTap, busyLabel, look = 'full', danger, wide, busy, disabled, incomplete, type = 'button' }: ButtonProps) {
  const [tap, runs] = useBusyAction(onTap)
  const isBusy = busy || runs
  return (
    <button
      type={type}
      className={css.button}
      data-look={look}
      data-danger={danger || undefined}
      data-wide={wide || undefined}
      data-incomplete={incomplete || undefined}
      aria-busy={isBusy || undefined}
      // Not `disabled`, because that would take the focus away from the button.
      aria-disabled={isBusy || undefined}
      disabled={disabled && !isBusy}
      onClick={event => (isBusy ? event.preventDefault() : void tap())}
    >
      {isBusy && <Spinner small />}
      {(isBusy && busyLabel) || children}
    </button>
  )
}

/** A round button with one icon. `label` is for screen readers. `onTap` gets the button's element, to open a menu below it. */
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
