import type { SpiritLook } from '#common/spirit/records.ts'
import { looks } from './looks.tsx'
import css from './trace.module.css'

/** Where a spirit stood that has left. */
export function Trace({ look }: { look: SpiritLook }) {
  const { body, outline } = looks[look]
  return (
    <svg className={css.trace} viewBox="0 0 200 200" aria-hidden="true">
      <path className={css.line} d={outline} />
      <path className={css.line} d={outline} transform="matrix(-1 0 0 1 200 0)" />
      <path className={css.line} d={body} />
      {[0, 1, 2, 3].map(step => (
        <g key={step} className={css.step} style={{ translate: `${176 + step * 11}px ${184 - step * 13}px`, scale: String(1 - step * 0.16) }}>
          <ellipse rx="6" ry="3.600" transform={`rotate(-30) translate(0 ${step % 2 ? 5 : -5})`} />
        </g>
      ))}
    </svg>
  )
}
