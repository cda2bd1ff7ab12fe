import type { ReactNode } from 'react'
import { texts } from '#ui/language.ts'
import css from './circle-scene.module.css'

const t = texts({
  one: ['好美！', 'Beautiful!'],
  two: ['在哪儿拍的？', 'Where is that?'],
  three: ['下次叫上我', 'Take me along'],
})

const hair = ['#3b2a2a', '#2b2f3d', '#6b4226']
const face = (who: number, shirt: string, ground: string): ReactNode => (
  <svg viewBox="0 0 200 200" aria-hidden="true">
    <rect width="200" height="200" fill={ground} />
    {who !== 1 && <path d="M54 92Q50 40 100 38T146 92L152 170H48Z" fill={hair[who]} />}
    <path d="M34 200Q38 146 82 140L100 148L118 140Q162 146 166 200Z" fill={shirt} />
    <path d="M84 118h32v24q-16 16-32 0z" fill="#f0c3a4" />
    <ellipse cx="100" cy="92" rx="36" ry="40" fill="#fbdcc4" />
    <path d="M62 90Q54 44 100 44T138 90Q134 72 122 66Q92 78 76 68Q66 76 62 90z" fill={hair[who]} />
    <circle cx="86" cy="96" r="4" fill="#3a2a24" />
    <circle cx="114" cy="96" r="4" fill="#3a2a24" />
    <path d="M90 112q10 9 20 0" stroke="#b35b4d" strokeWidth="3.600" fill="none" strokeLinecap="round" />
  </svg>
)

/** A sunset behind mountains, as background for the whole screen. */
export const Sunset = () => (
  <svg className={css.sunset} viewBox="0 0 390 844" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
    <defs>
      <linearGradient id="advert-sky" x1="0" y1="0" x2="0" y2="1">
        <stop stopColor="#7488cf" />
        <stop offset=".2" stopColor="#b99bd6" />
        <stop offset=".33" stopColor="#f8a493" />
        <stop offset=".44" stopColor="#ffd09a" />
      </linearGradient>
      <radialGradient id="advert-glow">
        <stop stopColor="#fff0c4" />
        <stop offset=".3" stopColor="#ffd596" stopOpacity=".8" />
        <stop offset="1" stopColor="#ffb48a" stopOpacity="0" />
      </radialGradient>
      {[
        ['#b7bce0', '#e4cfd4'],
        ['#8797ca', '#bdb9d6'],
        ['#5b74ae', '#8e9dca'],
        ['#385289', '#4a6299'],
        ['#1d3261', '#162750'],
      ].map(([top, foot], layer) => (
        <linearGradient key={top} id={`advert-mountain${layer}`} x1="0" y1="0" x2="0" y2="1">
          <stop stopColor={top} />
          <stop offset=".5" stopColor={foot} />
        </linearGradient>
      ))}
    </defs>
    <rect width="390" height="844" fill="url(#advert-sky)" />
    <g className={css.sun}>
      <circle cx="262" cy="268" r="170" fill="url(#advert-glow)" />
      <circle cx="262" cy="268" r="30" fill="#fffaf0" />
    </g>
    <path className={css.birds} d="M92 190q7-8 13 0q7-8 13 0M128 168q5-6 10 0q5-6 10 0M70 158q5-5 9 0q5-5 9 0" />
    <path fill="url(#advert-mountain0)" d="M0 330C50 318 70 352 118 346S196 300 250 306S330 334 390 300V844H0z" />
    <path fill="url(#advert-mountain1)" d="M0 392C60 372 110 392 168 382S262 360 306 372S362 384 390 366V844H0z" />
    <path fill="url(#advert-mountain2)" d="M0 430C48 404 96 430 150 428S232 404 282 424S356 444 390 424V844H0z" />
    <path fill="url(#advert-mountain3)" d="M0 500C56 488 100 514 156 494S250 462 304 478S364 486 390 470V844H0z" />
    <path fill="url(#advert-mountain4)" d="M0 566C52 548 112 580 176 578S286 556 330 570S372 568 390 562V844H0z" />
  </svg>
)

const heart = <path d="M0 9C-12 1-13-5-9-9c3-3 7-2 9 2 2-4 6-5 9-2 4 4 3 10-9 18z" />

/** Comments that friends write under a picture, and rising hearts. */
export const CircleScene = () => (
  <div className={css.scene}>
    <svg className={css.hearts} viewBox="-60 -160 120 180" aria-hidden="true">
      {[-22, 14, -4, 26, -30, 6].map((x, place) => (
        <g key={x} transform={`translate(${x} ${-place * 6}) scale(${1.1 + (place % 3) * 0.3})`}>
          <g style={{ animationDelay: `${900 + place * 420}ms` }}>{heart}</g>
        </g>
      ))}
    </svg>
    <p>
      {face(0, '#fff6ef', '#f9b9a5')}
      {t.one}
    </p>
    <p>
      {face(1, '#2f5fa8', '#b9d5f5')}
      {t.two}
    </p>
    <p>
      {face(2, '#e9a23b', '#bfe0ba')}
      {t.three}
    </p>
  </div>
)
