import { Coins, Crown, Gift, Smile } from 'lucide-react'
import { texts } from '#ui/language.ts'
import css from './lottery-scene.module.css'

const t = texts({ free: ['免费', 'Free'] })

/** The prizes around the board, clockwise from the top left corner. */
const prizes = [Coins, Crown, Gift, Smile, Coins, Gift, Crown, Smile]
const wonPrize = 5
const stepTime = 90
const colours = ['#ffd54d', '#ff8fa6', '#7fc7f5', '#b79bff', '#8fe0b0']

/** A light runs around the board twice and stops at a gift. */
export const LotteryScene = () => (
  <div className={css.scene}>
    <div className={css.board}>
      {prizes.map((Prize, place) => (
        <span key={place} className={css.prize} style={{ '--after': `${700 + place * stepTime}ms` } as React.CSSProperties}>
          <Prize />
          {place === wonPrize && (
            <em>
              <Prize />
            </em>
          )}
        </span>
      ))}
      <b>{t.free}</b>
    </div>
    {Array.from({ length: 18 }, (_, piece) => (
      <i
        key={piece}
        style={{
          left: `${(piece * 37 + 5) % 97}%`,
          background: colours[piece % colours.length],
          rotate: `${piece * 50}deg`,
          animationDelay: `${2500 + ((piece * 53) % 17) * 110}ms`,
        }}
      />
    ))}
  </div>
)
