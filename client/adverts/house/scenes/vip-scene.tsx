import { texts } from '#ui/language.ts'
import css from './vip-scene.module.css'

const t = texts({ advert: ['广告', 'Ad'], card: ['会员卡', 'MEMBER'] })

const spark = 'M0-12Q2-2 12 0Q2 2 0 12Q-2 2-12 0Q-2-2 0-12z'

/** A crown lands on the membership card, and the adverts around it vanish. */
export const VipScene = () => (
  <div className={css.scene}>
    {[1, 2, 3, 4, 5].map(place => (
      <small key={place}>{t.advert}</small>
    ))}
    <div className={css.card}>
      <b>VIP</b>
      <span>{t.card}</span>
      <i />
    </div>
    <svg viewBox="0 0 360 400" aria-hidden="true">
      <g className={css.crown}>
        <g transform="rotate(-8 180 118)">
          <path fill="#f59e0b" d="M112 152h136v16q0 8-8 8H120q-8 0-8-8z" />
          <path fill="#ffd34d" d="M112 152L98 84q-1-7 5-4l40 26 31-50q6-8 12 0l31 50 40-26q6-3 5 4l-14 68z" />
          <path fill="#ffe48a" d="M112 152L98 84q-1-7 5-4l40 26 31-50q3-4 6-4v100z" />
          <circle cx="180" cy="52" r="9" fill="#ff7d92" />
          <circle cx="98" cy="78" r="8" fill="#7fc7f5" />
          <circle cx="262" cy="78" r="8" fill="#7fc7f5" />
          <circle cx="180" cy="126" r="9" fill="#fff" />
        </g>
      </g>
      {[
        [62, 150, 1],
        [306, 132, 1.3],
        [284, 42, 0.8],
        [88, 48, 0.9],
        [318, 330, 1],
        [46, 322, 0.8],
      ].map(([x, y, scale], place) => (
        <g key={x} transform={`translate(${x} ${y}) scale(${scale})`}>
          <path className={css.spark} d={spark} style={{ animationDelay: `${1500 + place * 260}ms` }} />
        </g>
      ))}
    </svg>
  </div>
)
