import type { SpiritPair } from '#common/spirit/records.ts'

const skins = { bubble: '#b7d5fd', cat: '#ffd2a6', sprout: '#b5e3a6', cloud: '#d6c9f7' } as const

/**
 * A small drawing of the virtual pet, kept simple because every chat loads its code. Each ear stands for one of the two friends,
 * and hangs until that friend has written today.
 */
export function SpiritFace({ pair: { spirit, todayMySpoke, todayPeerSpoke } }: { pair: SpiritPair }) {
  const isGone = spirit?.status === 'GONE'
  const ear = (stands: boolean, colour: string) => (
    <path d="M9 10C4 7 4 2 6 1q5 3 6 8z" fill={isGone ? '#cbd5e1' : colour} transform={stands ? undefined : 'rotate(-48 10 10)'} />
  )
  return (
    <svg viewBox="0 0 28 28" aria-hidden="true">
      {spirit ? (
        <>
          {ear(todayMySpoke, '#4f8ff0')}
          <g transform="matrix(-1 0 0 1 28 0)">{ear(todayPeerSpoke, '#f7b23b')}</g>
          <ellipse cx="14" cy="17.500" rx="11" ry="9.500" fill={isGone ? '#e2e8f0' : skins[spirit.look]} />
          <path d="M10 16v2M18 16v2" stroke="#22304c" strokeWidth="2.400" strokeLinecap="round" />
        </>
      ) : (
        <>
          <path d="M14 2c6 0 10 9 10 14.500C24 23 20 27 14 27S4 23 4 16.500C4 11 8 2 14 2z" fill="#fbe3ba" />
          <circle cx="10.500" cy="15" r="2.600" fill="#4f8ff0" opacity={todayMySpoke ? 1 : 0.25} />
          <circle cx="17.500" cy="19" r="2.600" fill="#f7b23b" opacity={todayPeerSpoke ? 1 : 0.3} />
        </>
      )}
    </svg>
  )
}
