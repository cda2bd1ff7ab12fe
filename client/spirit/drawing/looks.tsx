import type { ReactNode } from 'react'
import type { SpiritLook } from '#common/spirit/records.ts'
import css from './spirit.module.css'

interface Look {
  skin: readonly [light: string, middle: string, shade: string]
  body: string
  /** The left ear, mirrored for the right one. Each ear stands for one friend, whose colour the class `tint` applies. */
  ear: ReactNode
  /** Outline of the ear, shown when the virtual pet has left. */
  outline: string
  /** The point around which the pet's ear turns. */
  earRoot: string
  /** Degrees by which a hanging ear is turned. */
  hangingAngle: number
  tail?: ReactNode
  /** Details on the pet's body, such as a light belly. The face is drawn over them. */
  front: ReactNode
  /** Worn on the head by adult pets. */
  crown: ReactNode
}

export const looks: Record<SpiritLook, Look> = {
  bubble: {
    skin: ['#f4f9ff', '#c8dfff', '#86b4f5'],
    body: 'M100 64c44 0 68 24 68 58 0 37-26 56-68 56-13 0-25-2-35-7-8 8-20 12-33 11 9-8 12-17 10-26-7-10-10-21-10-34 0-34 24-58 68-58z',
    outline: 'M58 84C43 64 35 32 49 15c21 4 38 30 39 60',
    earRoot: '74px 76px',
    hangingAngle: -50,
    ear: (
      <>
        <path className={css.tint} d="M58 84C43 64 35 32 49 15c21 4 38 30 39 60z" />
        <path className={css.inner} d="M65 70C54 56 49 37 55 26c12 5 21 21 22 37z" />
      </>
    ),
    front: <ellipse className={css.belly} cx="100" cy="160" rx="34" ry="14" />,
    crown: (
      <path fill="#ffd34d" d="M137 60l4.6 9.3 10.3 1.5-7.5 7.2 1.8 10.2-9.2-4.8-9.2 4.8 1.8-10.2-7.5-7.2 10.3-1.5z" transform="rotate(16 137 74)" />
    ),
  },
  cat: {
    skin: ['#fffaf3', '#ffe1c0', '#f5b584'],
    body: 'M100 68c26 0 70 14 70 58 0 35-29 52-70 52s-70-17-70-52c0-44 44-58 70-58z',
    outline: 'M37 100C28 68 29 42 38 35c9-3 33 16 50 37',
    earRoot: '62px 84px',
    hangingAngle: -34,
    ear: (
      <>
        <path className={css.skin} d="M37 100C28 68 29 42 38 35c9-3 33 16 50 37z" />
        <path className={css.tint} d="M45 86c-5-18-5-32-1-36 6 0 20 11 31 24z" />
      </>
    ),
    tail: <path className={css.tail} d="M158 160c20 6 33-6 30-22-2-11-15-12-17-3" />,
    front: (
      <>
        <path className={css.marks} d="M100 76v12M87 78l3 9M113 78l-3 9" />
        <path className={css.whiskers} d="M44 126l-18-4M45 133l-18 3M156 126l18-4M155 133l18 3" />
        <ellipse className={css.belly} cx="100" cy="161" rx="32" ry="13" />
      </>
    ),
    crown: (
      <g fill="#ff8fa6" transform="translate(131 72) rotate(22)">
        <path d="M0 0q-17-15-19-6-2 8 2 14 6 4 17-8zM0 0q17-15 19-6 2 8-2 14-6 4-17-8z" />
        <circle r="5.5" fill="#f4718f" />
      </g>
    ),
  },
  sprout: {
    skin: ['#f9fff4', '#d0f1bf', '#83cb85'],
    body: 'M100 58c28 16 69 36 69 70 0 33-28 50-69 50s-69-17-69-50c0-34 41-54 69-70z',
    outline: 'M99 64C70 66 41 52 34 23c31-8 59 8 65 41z',
    earRoot: '99px 62px',
    hangingAngle: -44,
    ear: (
      <>
        <path className={css.tint} d="M99 64C70 66 41 52 34 23c31-8 59 8 65 41z" />
        <path className={css.vein} d="M90 55C74 50 58 40 47 31" />
      </>
    ),
    front: <ellipse className={css.belly} cx="100" cy="160" rx="34" ry="14" />,
    crown: (
      <g transform="translate(100 58)">
        {[0, 72, 144, 216, 288].map(turn => (
          <ellipse key={turn} cy="-9" rx="7" ry="8.5" fill="#fff" transform={`rotate(${turn})`} />
        ))}
        <circle r="5.5" fill="#ffd34d" />
      </g>
    ),
  },
  cloud: {
    skin: ['#fdfbff', '#e2d9fb', '#b4a2ec'],
    body: 'M117 73A18 18 0 0 1 145 88A16 16 0 0 1 161 114A16 16 0 0 1 157 142A17 17 0 0 1 133 165A19 19 0 0 1 100 175A19 19 0 0 1 67 165A17 17 0 0 1 43 142A16 16 0 0 1 39 114A16 16 0 0 1 55 88A18 18 0 0 1 83 73A19 19 0 0 1 117 73z',
    outline: 'M46 108C30 104 14 94 9 76c14-6 32-2 44 8',
    earRoot: '54px 104px',
    hangingAngle: -50,
    ear: (
      <>
        <path className={css.tint} d="M60 114C38 114 14 100 9 76c22-9 48 4 56 26z" />
        <path className={css.inner} d="M48 103c-13-3-25-11-30-21 13-2 28 6 34 15z" />
      </>
    ),
    front: <path fill="#fffaf6" d="M100 88c30 0 51 14 51 36 0 20-21 33-51 33s-51-13-51-33c0-22 21-36 51-36z" />,
    crown: (
      <g fill="none" strokeWidth="4" strokeLinecap="round">
        <path stroke="#ff9eb1" d="M76 72a24 24 0 0 1 48 0" />
        <path stroke="#ffd34d" d="M80 72a20 20 0 0 1 40 0" />
        <path stroke="#7fc7f5" d="M84 72a16 16 0 0 1 32 0" />
      </g>
    ),
  },
}
