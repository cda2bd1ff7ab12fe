import css from './around.module.css'
import type { Mood } from './face.tsx'

const heart = 'M0 9C-12 1-13-5-9-9c3-3 7-2 9 2 2-4 6-5 9-2 4 4 3 10-9 18z'

const flake = <path className={css.flake} d="M0-8V8M-7-4L7 4M-7 4L7-4" />

const things: Partial<Record<Mood, React.ReactNode>> = {
  touched: (
    <>
      <path className={css.heart} d={heart} style={{ translate: '28px 56px', scale: '.8' }} />
      <path className={css.heart} d={heart} style={{ translate: '176px 40px', animationDelay: '-400ms' }} />
      <path className={css.heart} d={heart} style={{ translate: '186px 84px', scale: '.6', animationDelay: '-800ms' }} />
    </>
  ),
  playing: (
    <g className={css.ball}>
      <circle r="15" fill="#ff8fa6" />
      <path fill="#4f8ff0" d="M-15 0a15 15 0 0 1 10.600-14.300Q-8-2 0 0t4.400 14.300A15 15 0 0 1-15 0z" />
      <path fill="#f7b23b" d="M0 0Q11-2 14.200-4.600A15 15 0 0 1 4.400 14.300Q7 6 0 0z" />
    </g>
  ),
  asleep: (
    <>
      <g style={{ translate: '34px 40px' }}>{flake}</g>
      <g style={{ translate: '172px 62px', scale: '.7' }}>{flake}</g>
      <path className={css.zzz} d="M138 40h11l-11 13h11M158 18h14l-14 17h14" />
    </>
  ),
}

/** What belongs to a mood, beside the spirit itself. */
export const Around = ({ mood }: { mood: Mood }) => things[mood]
