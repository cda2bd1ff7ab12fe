import { type ReactNode, useLayoutEffect, useRef } from 'react'
import css from './wheel.module.css'

/** Pixels. Height of one value, equal to `--step` in the style sheet. */
const step = 40

export const Wheels = ({ children }: { children: ReactNode }) => <div className={css.wheels}>{children}</div>

interface WheelProps {
  label: string
  from: number
  to: number
  value: number
  onChange: (value: number) => void
  /** Formats a value. By default, displays the number. */
  show?: (value: number) => string
}

/** A scrollable wheel for choosing a number. Use several side by side in `Wheels`. */
export function Wheel({ label, from, to, value, onChange, show = String }: WheelProps) {
  const frame = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const wheel = frame.current
    if (wheel && Math.round(wheel.scrollTop / step) !== value - from) wheel.scrollTop = (value - from) * step
  }, [value, from])
  const turnTo = (wanted: number) => {
    const next = Math.min(to, Math.max(from, wanted))
    if (next !== value) onChange(next)
  }
  return (
    <div
      ref={frame}
      className={css.wheel}
      role="spinbutton"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={from}
      aria-valuemax={to}
      aria-valuenow={value}
      aria-valuetext={show(value)}
      onScroll={({ currentTarget }) => turnTo(from + Math.round(currentTarget.scrollTop / step))}
      onKeyDown={event => {
        const by = { ArrowUp: -1, ArrowDown: 1 }[event.key]
        if (!by) return
        event.preventDefault()
        turnTo(value + by)
      }}
    >
      {Array.from({ length: to - from + 1 }, (_, index) => from + index).map(number => (
        <div key={number} data-on={number === value || undefined} data-long={show(number).length > 6 || undefined}>
          {show(number)}
        </div>
      ))}
    </div>
  )
}
