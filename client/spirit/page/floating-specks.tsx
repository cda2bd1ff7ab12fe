import type { CSSProperties } from 'react'
import css from './floating-specks.module.css'

/** The positions look random, but are always the same. */
const specks = Array.from({ length: 16 }, (_, number) => {
  const [across, down, size] = [0.618, 0.755, 0.57].map(step => (number * step + 0.2) % 1) as [number, number, number]
  return { left: `${across * 100}%`, top: `${5 + down * 88}%`, '--size': `${3 + size * 5}px`, '--turn': `${-size * 32}s` } as CSSProperties
})

/** Specks of light that float behind the virtual pet. They do not scroll with the page. */
export const FloatingSpecks = () => (
  <div className={css.motes} aria-hidden="true">
    <div>
      {specks.map((mote, number) => (
        <i key={number} style={mote} />
      ))}
    </div>
  </div>
)
