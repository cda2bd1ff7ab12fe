import { Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import type { LotteryWin } from '#common/lottery.ts'
import { texts } from '#ui/language.ts'
import { PrizePicture } from './prize-picture.tsx'
import css from './wins-line.module.css'

const t = texts({ won: ['抽中', 'won'] })

/** `speed`: pixels per second. Very short and very long lines take `shortestPass` and `longestPass` seconds instead. */
const speed = 14
const [shortestPass, longestPass] = [6, 60]

/** Recent winners and their prizes, in an endless scrolling line. */
export const WinsLine = observer(function WinsLine({ wins }: { wins: readonly LotteryWin[] }) {
  const line = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // Measures half of the line. The line contains all wins twice, so that the animation can start again without a visible jump.
    if (!line.current) return
    const seconds = line.current.scrollWidth / 2 / speed
    line.current.style.animationDuration = `${Math.min(longestPass, Math.max(shortestPass, seconds))}s`
  })
  if (wins.length === 0) return null
  const half = wins.map(({ accountMask, prizeName, prizeImage }, place) => (
    <span key={place}>
      <PrizePicture type="PHYSICAL" image={prizeImage} size={18} />
      {accountMask} <small>{t.won}</small> <b>{prizeName}</b>
    </span>
  ))
  return (
    <div className={css.wins}>
      <Trophy />
      <div className={css.window}>
        <div ref={line} key={JSON.stringify(wins)} className={css.line}>
          <div>{half}</div>
          <div aria-hidden="true">{half}</div>
        </div>
      </div>
    </div>
  )
})
