import type { ReactNode } from 'react'
import type { Mood } from './face.tsx'
import css from './mood-decoration.module.css'

const Heart = ({ at, after }: { at: string; after: number }) => (
  <g transform={at}>
    <path className={css.heart} d="M0 9C-12 1-13-5-9-9c3-3 7-2 9 2 2-4 6-5 9-2 4 4 3 10-9 18z" style={{ animationDelay: `${after}ms` }} />
  </g>
)

const Flake = ({ at }: { at: string }) => (
  <g transform={at}>
    <path className={css.flake} d="M0-8V8M-7-4L7 4M-7 4L7-4" />
  </g>
)

const decorations: Partial<Record<Mood, ReactNode>> = {
  touched: (
    <>
      <Heart at="translate(20 60) scale(.8)" after={0} />
      <Heart at="translate(182 44)" after={-400} />
      <Heart at="translate(196 84) scale(.6)" after={-800} />
    </>
  ),
  playing: (
    <g className={css.ball}>
      <circle r="15" fill="#ff8fa6" />
      <path fill="#4f8ff0" d="M-15 0a15 15 0 0 1 10.6-14.3Q-8-2 0 0t4.4 14.3A15 15 0 0 1-15 0z" />
      <path fill="#f7b23b" d="M0 0Q11-2 14.2-4.6A15 15 0 0 1 4.4 14.3Q7 6 0 0z" />
    </g>
  ),
  asleep: (
    <>
      <Flake at="translate(16 58)" />
      <Flake at="translate(192 88) scale(.7)" />
      <path className={css.zzz} d="M166 48h11l-11 13h11M184 22h14l-14 17h14" />
    </>
  ),
}

/** Drawings around the virtual pet in some moods, such as hearts. */
export const MoodDecoration = ({ mood }: { mood: Mood }) => decorations[mood]
