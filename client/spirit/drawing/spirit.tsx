import { type CSSProperties, useId } from 'react'
import type { SpiritStage } from '#common/spirit/growth.ts'
import type { SpiritLook } from '#common/spirit/records.ts'
import { Face, type Mood } from './face.tsx'
import { looks } from './looks.tsx'
import { MoodDecoration } from './mood-decoration.tsx'
import css from './spirit.module.css'

interface SpiritProps {
  look: SpiritLook
  stage: SpiritStage
  mood: Mood
  /** Whether the user (`mine`) and the friend (`theirs`) have written today. One ear of the pet hangs for each who has not. */
  mine: boolean
  theirs: boolean
}

/** The virtual pet that two friends raise by chatting. */
export function Spirit({ look, stage, mood, mine, theirs }: SpiritProps) {
  const id = useId()
  const { skin, ear, earRoot, hangingAngle, body, tail, front, crown } = looks[look]
  const [light, middle, shade] = skin
  const style = { '--own-light': light, '--own-middle': middle, '--own-shade': shade, '--hangs': `${hangingAngle}deg` } as CSSProperties
  const earOf = (friend: string | undefined, stands: boolean) => (
    <g className={friend}>
      <g className={css.ear} data-hangs={!stands || undefined} style={{ transformOrigin: earRoot }}>
        <g className={css.twitch} style={{ transformOrigin: earRoot }}>
          {ear}
        </g>
      </g>
    </g>
  )
  const isGrown = stage === 'ADULT'
  return (
    <svg className={css.spirit} viewBox="0 0 200 200" data-stage={stage} data-mood={mood} style={style} aria-hidden="true">
      <defs>
        <radialGradient id={id} cx=".38" cy=".2" r=".92">
          <stop offset="0" stopColor="var(--light)" />
          <stop offset=".5" stopColor="var(--middle)" />
          <stop offset="1" stopColor="var(--shade)" />
        </radialGradient>
      </defs>
      <ellipse className={css.ground} cx="100" cy="188" rx="54" ry="6" />
      <g className={css.whole}>
        {stage === 'EGG' && <path className={css.rim} d="M42 132q58-22 116 0-6 30-58 30t-58-30z" />}
        <g className={css.size}>
          {stage !== 'EGG' && tail}
          {earOf(css.mine, mine)}
          <g transform="matrix(-1 0 0 1 200 0)">{earOf(css.theirs, theirs)}</g>
          {stage !== 'EGG' && <Feet />}
          {isGrown && <Arms />}
          <path d={body} fill={`url(#${id})`} />
          <path className={css.shine} d="M62 94c7-12 18-18 31-19" />
          {front}
          <g transform={isGrown ? 'translate(100 111)' : 'translate(100 120)'}>
            <Face mood={mood} />
          </g>
          {isGrown && <Scarf />}
          {isGrown && <g className={css.crown}>{crown}</g>}
        </g>
        {stage === 'EGG' && <Shell />}
      </g>
      <MoodDecoration mood={mood} />
    </svg>
  )
}

const Feet = () => (
  <g className={css.limbs}>
    <ellipse cx="78" cy="180" rx="15" ry="8" />
    <ellipse cx="122" cy="180" rx="15" ry="8" />
  </g>
)

const Arms = () => (
  <g className={css.limbs}>
    <ellipse cx="33" cy="144" rx="9" ry="15" transform="rotate(38 33 144)" />
    <g className={css.wave}>
      <ellipse cx="168" cy="134" rx="9" ry="15" transform="rotate(38 168 134)" />
    </g>
  </g>
)

/** Two scarves tied together, one for each friend. */
const Scarf = () => (
  <>
    <g className={css.mine}>
      <path className={css.end} d="M114 152l-8 27q8 5 17 2l4-27z" />
    </g>
    <g className={css.theirs}>
      <path className={css.end} d="M122 152l6 25q9 0 15-5l-10-22z" />
      <path className={css.tint} d="M164 124q-10 18-45 22v14q38-3 46-18 2-9-1-18z" />
    </g>
    <g className={css.mine}>
      <path className={css.tint} d="M36 124q24 24 84 22l1 14q-62 3-86-18-2-10 1-18z" />
      <rect className={css.tint} x="111" y="143" width="17" height="18" rx="7" />
    </g>
  </>
)

/** The lower half of the egg's shell, in which a newly hatched pet sits. */
const Shell = () => (
  <>
    <path className={css.shell} d="M42 131l11 10 12-12 12 12 12-12 11 12 11-12 12 12 12-12 12 12 11-10c2 34-22 53-58 53s-60-19-58-53z" />
    <path className={css.gloss} d="M54 150q2 16 16 24" />
    <g className={css.mine}>
      <path className={css.tint} d="M70 152h15q5 0 5 5v5q0 5-5 5h-6l-6 5v-5h-3q-5 0-5-5v-5q0-5 5-5z" />
    </g>
    <g className={css.theirs}>
      <path className={css.tint} d="M134 156h-15q-5 0-5 5v5q0 5 5 5h6l6 5v-5h3q5 0 5-5v-5q0-5-5-5z" />
    </g>
    <g className={css.limbs}>
      <ellipse cx="71" cy="136" rx="8" ry="6.5" />
      <ellipse cx="129" cy="136" rx="8" ry="6.5" />
    </g>
  </>
)
