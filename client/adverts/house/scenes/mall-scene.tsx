import type { ReactNode } from 'react'
import css from './mall-scene.module.css'

const lamp = (
  <>
    <path d="M150 420L230 250H370L450 420Z" fill="#ffe08f" opacity=".55" />
    <rect x="292" y="240" width="16" height="240" rx="8" fill="#8a7458" />
    <ellipse cx="300" cy="484" rx="92" ry="18" fill="#a58d6c" />
    <path d="M206 256Q216 130 300 130T394 256Q300 286 206 256z" fill="#eda945" />
    <path d="M206 256Q216 130 300 130T300 271Q250 270 206 256z" fill="#f6c667" />
    <ellipse cx="300" cy="256" rx="94" ry="18" fill="#fff3cf" />
  </>
)
const mug = (
  <>
    <path d="M404 250h34q54 0 54 58t-62 66h-26v-34h22q30-2 30-32t-24-28h-28z" fill="#3a74dd" />
    <path d="M178 200h236v196q0 66-66 66H244q-66 0-66-66z" fill="#4c86e8" />
    <path d="M178 200h118v262h-52q-66 0-66-66z" fill="#5f9bf5" />
    <ellipse cx="296" cy="200" rx="118" ry="24" fill="#cfe0fb" />
    <ellipse cx="296" cy="204" rx="102" ry="18" fill="#8a5a3a" />
    <g transform="translate(300 338)" fill="#fff">
      <path d="M-44-34h88q16 0 16 16v34q0 16-16 16H-6l-20 20v-20h-18q-16 0-16-16v-34q0-16 16-16z" />
      <g fill="#4c86e8">
        <circle cx="-20" r="6" />
        <circle cx="20" r="6" />
        <path d="M-10 10q10 9 20 0" stroke="#4c86e8" strokeWidth="5" fill="none" strokeLinecap="round" />
      </g>
    </g>
  </>
)
const tote = (
  <>
    <path d="M220 232Q220 96 300 96T380 232" fill="none" stroke="#7fbba6" strokeWidth="17" />
    <path d="M150 216h300l22 290H128z" fill="#a9dbc9" />
    <path d="M150 216h300l2 22H148z" fill="#8fcab5" />
    <g transform="translate(300 376)">
      <circle r="62" fill="#ef7d66" />
      <path d="M-62 8Q-30-22 0 8T62 8A62 62 0 0 1-62 8z" fill="#2f6d8f" />
      <path d="M-54 30Q-28 10 0 30T54 30" stroke="#fff" strokeWidth="5" fill="none" />
    </g>
  </>
)
const umbrella = (
  <>
    <path d="M300 130V470q0 40 34 40t34-36" fill="none" stroke="#7b6450" strokeWidth="14" strokeLinecap="round" />
    <path
      d="M96 320Q110 128 300 120T504 320Q470 286 436 320Q402 286 368 320Q334 286 300 320Q266 286 232 320Q198 286 164 320Q130 286 96 320z"
      fill="#2f9599"
    />
    <path d="M300 120Q232 190 232 320Q198 286 164 320Q130 286 96 320Q110 128 300 120z" fill="#43b0b3" />
    <path d="M300 120Q368 190 368 320" stroke="#fff" strokeWidth="4" opacity=".4" fill="none" />
  </>
)
const plushToy = (
  <g transform="translate(300 300)">
    <path d="M-30-34C-44-60-40-84-30-86c12 2 22 24 24 42zM30-34C44-60 40-84 30-86 18-84 8-62 6-44z" fill="#ff9eb1" />
    <path d="M0-52c40 0 60 20 60 50S40 50 0 50s-60-22-60-52 20-50 60-50z" fill="#ffc4cf" />
    <path d="M0-52c40 0 60 20 60 50S40 50 0 50c30-8 40-30 36-58S16-50 0-52z" fill="#ffb0bf" />
    <ellipse cy="26" rx="26" ry="14" fill="#fff" opacity=".6" />
    <g fill="#5b2b38">
      <circle cx="-20" cy="-8" r="5.500" />
      <circle cx="20" cy="-8" r="5.500" />
    </g>
    <path d="M-8 4q8 7 16 0" stroke="#5b2b38" strokeWidth="3.600" fill="none" strokeLinecap="round" />
  </g>
)
const notebook = (
  <>
    <rect x="160" y="112" width="284" height="376" rx="18" fill="#5a6fb8" />
    <path d="M178 112h24v376h-24q-18 0-18-18V130q0-18 18-18z" fill="#35457f" />
    <rect x="402" y="112" width="14" height="376" fill="#f2b84b" />
    <rect x="234" y="192" width="130" height="64" rx="8" fill="#fff" />
    <path d="M252 214h94M252 234h60" stroke="#b9c2dd" strokeWidth="7" strokeLinecap="round" />
  </>
)

const floatingGoods: readonly [thing: ReactNode, x: number, y: number, turn: number, scale: number][] = [
  [umbrella, 70, 84, -16, 0.3],
  [lamp, 184, 56, 3, 0.3],
  [notebook, 296, 92, 13, 0.27],
  [mug, 66, 212, -9, 0.25],
  [tote, 292, 218, 9, 0.26],
  [plushToy, 180, 236, 0, 1.05],
]

/** An open parcel with goods floating above it. */
export const MallScene = () => (
  <svg className={css.scene} viewBox="0 0 360 400" aria-hidden="true">
    <ellipse cx="180" cy="382" rx="112" ry="9" fill="#b98f57" opacity=".28" />
    <path fill="#b9834a" d="M92 270h176l-12 26H104z" />
    {floatingGoods.map(([thing, x, y, turn, scale], place) => (
      <g key={x} className={css.thing} style={{ animationDelay: `${500 + place * 140}ms` }}>
        <g className={css.hover} style={{ animationDelay: `${place * -700}ms` }}>
          <g transform={`translate(${x} ${y}) rotate(${turn}) scale(${scale}) translate(-300 -300)`}>{thing}</g>
        </g>
      </g>
    ))}
    <g className={css.parcel}>
      <path fill="#dca767" d="M92 270h176v100q0 10-10 10H102q-10 0-10-10z" />
      <path fill="#e9bb80" d="M92 270h88v110h-78q-10 0-10-10z" />
      <path fill="#f0c994" d="M92 270l-34 26 50 14 40-40z" />
      <path fill="#e4b374" d="M268 270l34 26-50 14-40-40z" />
      <path fill="#fff" d="M152 318h56q10 0 10 10v20q0 10-10 10h-30l-13 11v-11h-13q-10 0-10-10v-20q0-10 10-10z" />
      <path fill="none" stroke="#d09a58" strokeLinecap="round" strokeWidth="4" d="M172 340q8 7 16 0M166 332h.1M194 332h.1" />
    </g>
  </svg>
)
