import type { ReactNode } from 'react'

/** The common frame of the drawings: two faint white circles, for any background colour. */
const Drawing = ({ children }: { children: ReactNode }) => (
  <svg viewBox="0 0 140 120" aria-hidden="true" fill="none" strokeLinecap="round" strokeLinejoin="round">
    <circle cx="74" cy="60" r="52" fill="#fff" opacity=".1" />
    <circle cx="74" cy="60" r="38" fill="#fff" opacity=".12" />
    {children}
  </svg>
)

export const Shield = () => (
  <Drawing>
    <path d="M74 22c10 8 20 11 30 11v25c0 21-13 33-30 41-17-8-30-20-30-41V33c10 0 20-3 30-11z" fill="#fff" />
    <path d="M74 22c10 8 20 11 30 11v25c0 21-13 33-30 41z" fill="#dbe8ff" />
    <path d="m60 60 10 10 19-20" stroke="#2563eb" strokeWidth="7" />
    <path d="M24 40h8m-4-4v8M122 84h8m-4-4v8" stroke="#fff" strokeWidth="2.5" />
    <circle cx="30" cy="86" r="4" fill="#fbbf24" />
    <circle cx="120" cy="30" r="3" fill="#fff" />
  </Drawing>
)

/** A phone that asks for money, beside a sign that forbids it. */
export const QuietPhone = () => (
  <Drawing>
    <rect x="46" y="16" width="50" height="90" rx="11" fill="#fff" />
    <rect x="51" y="24" width="40" height="70" rx="4" fill="#ffe9e4" />
    <path d="M66 100h10" stroke="#e8b4aa" strokeWidth="3" />
    <circle cx="71" cy="50" r="13" fill="#cf2f2f" />
    <path d="m65 43 6 7 6-7M71 50v8M66 51h10M66 55h10" stroke="#fff" strokeWidth="2.4" />
    <path d="M59 74h24M63 82h16" stroke="#e8a79b" strokeWidth="4" />
    <circle cx="101" cy="84" r="18" fill="#fff" />
    <circle cx="101" cy="84" r="12" stroke="#cf2f2f" strokeWidth="5" />
    <path d="m93 92 16-16" stroke="#cf2f2f" strokeWidth="5" />
    <path d="M32 40c-5 6-5 16 0 22M24 34c-8 10-8 24 0 34" stroke="#fff" strokeWidth="3" opacity=".7" />
  </Drawing>
)

/** A contact card with a padlock. */
export const LockedCard = () => (
  <Drawing>
    <rect x="26" y="30" width="84" height="58" rx="10" fill="#fff" />
    <rect x="35" y="40" width="24" height="28" rx="6" fill="#dbe8ff" />
    <circle cx="47" cy="50" r="5" fill="#2f6fe8" />
    <path d="M39 66c1-6 4-8 8-8s7 2 8 8z" fill="#2f6fe8" />
    <path d="M68 45h32M68 55h20" stroke="#b9cdf3" strokeWidth="5" />
    <path d="M36 78h1M46 78h1M56 78h1M66 78h1" stroke="#b9cdf3" strokeWidth="5" />
    <path d="M88 78v-8a12 12 0 0 1 24 0v8" stroke="#fbbf24" strokeWidth="6" />
    <rect x="80" y="76" width="40" height="31" rx="8" fill="#fbbf24" />
    <circle cx="100" cy="89" r="4" fill="#92560a" />
    <path d="M100 90v7" stroke="#92560a" strokeWidth="4" />
  </Drawing>
)
