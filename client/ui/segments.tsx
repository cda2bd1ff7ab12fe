import type { ReactNode } from 'react'
import css from './segments.module.css'

interface Segment<Value> {
  value: Value
  icon?: ReactNode
  label: string
}

interface SegmentsProps<Value> {
  /** For who cannot see what it stands beside. */
  label: string
  segments: readonly Segment<Value>[]
  value: Value
  onChange: (value: Value) => void
}

/** One of two or three, all in sight. */
export function Segments<Value extends string>({ label, segments, value, onChange }: SegmentsProps<Value>) {
  return (
    <div className={css.segments} role="radiogroup" aria-label={label}>
      {segments.map(segment => (
        // biome-ignore lint/a11y/useSemanticElements: a native one cannot hold an icon
        <button type="button" key={segment.value} role="radio" aria-checked={segment.value === value} onClick={() => onChange(segment.value)}>
          {segment.icon}
          {segment.label}
        </button>
      ))}
    </div>
  )
}
