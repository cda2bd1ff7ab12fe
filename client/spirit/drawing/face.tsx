import type { ReactNode } from 'react'
import css from './face.module.css'

export type Mood = 'calm' | 'happy' | 'touched' | 'playing' | 'missing' | 'asleep'

/** Draws the same shape on both sides of the face. */
const Mirrored = ({ children }: { children: ReactNode }) => (
  <>
    {children}
    <g transform="scale(-1 1)">{children}</g>
  </>
)

const Open = () => (
  <g className={css.open}>
    {[-27, 27].map(x => (
      <g key={x} transform={`translate(${x})`}>
        <ellipse rx="9" ry="11.5" />
        <ellipse cy="4.5" rx="5.5" ry="5" className={css.iris} />
        <circle cx="3" cy="-4.5" r="3.8" className={css.light} />
        <circle cx="-3.5" cy="4.5" r="1.9" className={css.light} />
      </g>
    ))}
  </g>
)

const eyes = {
  calm: <Open />,
  happy: <Open />,
  touched: (
    <Mirrored>
      <path className={css.line} d="M18 2q9-12 18 0" />
    </Mirrored>
  ),
  playing: (
    <Mirrored>
      <path className={css.line} d="M19-6l14 6-14 6" />
    </Mirrored>
  ),
  missing: (
    <>
      <Open />
      <Mirrored>
        <path className={css.brow} d="M19-21q8 1 15 8" />
      </Mirrored>
      <path className={css.tear} d="M-33 15q5 8 0 11-6 0-5-5 1-3 5-6z" />
    </>
  ),
  asleep: (
    <Mirrored>
      <path className={css.line} d="M18-1q9 8 18 0" />
    </Mirrored>
  ),
}

const mouths = {
  calm: <path className={css.mouth} d="M-8 10q4 6 8 0q4 6 8 0" />,
  happy: (
    <>
      <path className={css.laugh} d="M-8 9q8 3 16 0-1 11-8 11t-8-11z" />
      <path className={css.tongue} d="M-5 16.5q5-4 10 0-2 3.5-5 3.5t-5-3.5z" />
    </>
  ),
  touched: <path className={css.mouth} d="M-8 10q4 6 8 0q4 6 8 0" />,
  playing: (
    <>
      <path className={css.laugh} d="M-10 8q10 4 20 0-1 15-10 15t-10-15z" />
      <path className={css.tongue} d="M-6.5 18q6.5-5 13 0-2.5 5-6.5 5t-6.5-5z" />
    </>
  ),
  missing: <path className={css.mouth} d="M-6 15q6-6 12 0" />,
  asleep: <ellipse className={css.breath} cy="13" rx="3.4" ry="4" />,
}

export function Face({ mood }: { mood: Mood }) {
  return (
    <g className={css.face}>
      {eyes[mood]}
      {mouths[mood]}
      <ellipse className={css.cheek} data-glows={mood === 'touched' || undefined} cx="-43" cy="14" rx="8.5" ry="5.5" />
      <ellipse className={css.cheek} data-glows={mood === 'touched' || undefined} cx="43" cy="14" rx="8.5" ry="5.5" />
    </g>
  )
}
