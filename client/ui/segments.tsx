import type { ReactNode } from 'react'
import css from './segments.module.css'

interface Segment<Value> {
  value: Value
  icon?: ReactNode
  label: string
}

interface SegmentsProps<Value> {
  /** For screen readers. */
  label: string
  segments: readonly Segment<Value>[]
  value: Value
  onChange: (value: Value) => void
}

/** A choice between two or three options, all of them visible. */
export function Segments<Value extends string>({ label, segments, value, onChange }: SegmentsProps<Value>) {
  return (
    <div className={css.segments} role="radiogroup" aria-label={label}>
      {segments.map(segment => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold an icon
        <button type="button" key={segment.value} role="radio" aria-checked={segment.value === value} onClick={() => onChange(segment.value)}>
          {segment.icon}
          {segment.label}
        </button>
      ))}
    </div>
  )
}
