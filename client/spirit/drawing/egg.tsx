import { useId } from 'react'
import css from './egg.module.css'

interface EggProps {
  /** From 0 to 1: how cracked the egg is. At 1, the friends can adopt the virtual pet. */
  progress: number
  /** `mine`: the user has written today. `theirs`: the friend has. */
  mine: boolean
  theirs: boolean
}

/** Cracks in the shell, in the order in which they appear. */
const cracks = ['M100 36l-7 12 10 7-8 11', 'M95 66l11 8-7 11 9 9', 'M103 55l14 4 4 11', 'M108 94l-12 9 8 9', 'M121 70l12 2 5 10']

/** The egg of a virtual pet. It has a speech bubble for each friend, which is pale until that friend has written today. */
export function Egg({ progress, mine, theirs }: EggProps) {
  const id = useId()
  return (
    <svg className={css.egg} viewBox="0 0 200 200" data-ready={progress >= 1 || undefined} aria-hidden="true">
      <defs>
        <radialGradient id={id} cx=".36" cy=".22" r=".9">
          <stop offset="0" stopColor="#fffdf7" />
          <stop offset=".55" stopColor="#fff0d4" />
          <stop offset="1" stopColor="#eccf9f" />
        </radialGradient>
      </defs>
      <ellipse className={css.ground} cx="100" cy="187" rx="46" ry="6" />
      <g className={css.whole}>
        <path fill={`url(#${id})`} d="M100 34c38 0 60 52 60 88 0 38-25 60-60 60s-60-22-60-60c0-36 22-88 60-88z" />
        <path className={css.shine} d="M70 76q7-16 20-21" />
        <path
          className={css.word}
          data-said={mine || undefined}
          fill="#4f8ff0"
          d="M66 100h26q7 0 7 7v11q0 7-7 7H81l-9 8v-8h-6q-7 0-7-7v-11q0-7 7-7z"
        />
        <path
          className={css.word}
          data-said={theirs || undefined}
          fill="#f7b23b"
          d="M136 132h-26q-7 0-7 7v11q0 7 7 7h11l9 8v-8h6q7 0 7-7v-11q0-7-7-7z"
        />
        {cracks.slice(0, Math.floor(progress * cracks.length)).map(crack => (
          <path key={crack} className={css.crack} d={crack} />
        ))}
      </g>
    </svg>
  )
}
