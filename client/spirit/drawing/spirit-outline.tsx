import type { SpiritLook } from '#common/spirit/records.ts'
import { looks } from './looks.tsx'
import css from './spirit-outline.module.css'

/** The outline and footprints of a virtual pet that has left. */
export function SpiritOutline({ look }: { look: SpiritLook }) {
  const { body, outline } = looks[look]
  return (
    <svg className={css.trace} viewBox="0 0 200 200" aria-hidden="true">
      <path className={css.line} d={outline} />
      <path className={css.line} d={outline} transform="matrix(-1 0 0 1 200 0)" />
      <path className={css.line} d={body} />
      <g className={css.steps}>
        {[0, 1, 2, 3].map(step => (
          <ellipse
            key={step}
            rx="7"
            ry="4.2"
            transform={`translate(${178 + step * 12} ${186 - step * 14}) scale(${1 - step * 0.17}) rotate(-35) translate(0 ${step % 2 ? 6 : -6})`}
          />
        ))}
      </g>
    </svg>
  )
}
