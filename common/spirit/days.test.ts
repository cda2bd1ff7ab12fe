import { expect, test } from 'vitest'
import { hour } from '../durations.ts'
import {
  type Bond,
  countSharedDay,
  dayLength,
  mayAdopt,
  nextSilenceNoticeAt,
  progressNoticeOf,
  type SpiritRules,
  silenceNoticeOf,
  statusOf,
  unfreezeBond,
} from './days.ts'

const rules: SpiritRules = {
  timeUnit: 'DAY',
  unlockDays: 5,
  progressNoticeDays: [3],
  idleThresholdDays: 7,
  declineDurationDays: 7,
  decayNoticeRemainDays: [3, 1],
  readoptAfterGone: true,
}
const signs = { ACTIVE: 'A', DECLINING: 'D', FROZEN: 'F', GONE: 'G' }

/**
 * Simulates a friendship, one character for each day. `b`: both friends write. `.`: not both write. `+`: they adopt a virtual pet.
 * `x`: they stop being friends. `o`: they are friends again.
 * Returns the pet's state each evening (`-`: no pet, `!`: the friends may adopt one), and the notices in their chat.
 */
function live(days: string, { server = () => true, ...own }: Partial<SpiritRules> & { server?: (day: number) => boolean } = {}) {
  const lived = { ...rules, ...own }
  const midnight = Date.UTC(2026, 2, 1, 16)
  let bond: Bond = { chatDays: 0, lastTogether: 0, waitsSince: 0, frozenSince: null, exp: null }
  let due: number | null = null
  let evenings = ''
  const said: string[] = []
  for (const [index, what] of [...days].entries()) {
    const today = midnight + index * dayLength(lived)
    const late = today + dayLength(lived) - hour / 2
    if (server(index) && due !== null && due <= late) said.push(`${index} ${silenceNoticeOf(bond, lived, late)?.about}`)
    if (what === 'b') {
      bond = countSharedDay(bond, today, lived)
      const line = progressNoticeOf(bond, lived)
      if (line) said.push(`${index} ${line.about}`)
    }
    if (what === '+') bond = { ...bond, exp: 100, waitsSince: today }
    if (what === 'x') bond = { ...bond, frozenSince: today + hour / 3 }
    if (what === 'o') bond = unfreezeBond(bond, lived, late)
    if (server(index)) due = nextSilenceNoticeAt(bond, lived, late)
    evenings += mayAdopt(bond, lived, late) ? '!' : bond.exp === null ? '-' : signs[statusOf(bond, lived, late)]
  }
  return { evenings, said, bond }
}

test.each([
  [
    'two friends can adopt a virtual pet after chatting on five days, even with pauses',
    'b..bb....b.b',
    '-----------!',
    ['4 progress', '11 unlocked'],
  ],
  [
    'a virtual pet stays active as long as both friends write within a week',
    'bbbbb+......b......b',
    '----!AAAAAAAAAAAAAAA',
    ['2 progress', '4 unlocked'],
  ],
  [
    'a virtual pet weakens after a week without messages, and leaves a week later',
    'bbbbb+.................',
    '----!AAAAAAAADDDDDDDGGG',
    ['2 progress', '4 unlocked', '13 declining', '17 leaving', '19 leaving', '20 gone'],
  ],
  [
    'a weak virtual pet recovers when both friends write',
    'bbbbb+...........b.......',
    '----!AAAAAAAADDDDAAAAAAAA',
    ['2 progress', '4 unlocked', '13 declining', '17 leaving'],
  ],
  [
    'a virtual pet does not change while its owners are not friends',
    'bbbbb+....x.....................o....',
    '----!AAAAAFFFFFFFFFFFFFFFFFFFFFFAAADD',
    undefined,
  ],
] as const)('%s', (_, days, evenings, said) => {
  const life = live(days)
  expect(life.evenings).toBe(evenings)
  if (said) expect(life.said).toEqual(said)
})

test('a virtual pet that has left returns without experience when both friends write, or they may adopt another one', () => {
  const days = 'bbbbb+................b.'
  expect(live(days)).toMatchObject({ evenings: '----!AAAAAAAADDDDDDDGGAA', bond: { exp: 0, chatDays: 6 } })
  expect(live(days, { readoptAfterGone: false }).evenings).toBe('----!AAAAAAAADDDDDDD!!!!')
})

test('after a week without a server, the virtual pet has the right state, and outdated notices are skipped', () => {
  const days = 'bbbbb+..................'
  const away = live(days, { server: day => day < 12 || day > 18 })
  expect(away.evenings).toBe(live(days).evenings)
  expect(away.said.slice(2)).toEqual(['19 leaving', '20 gone'])
})

test('with the time unit "HOUR", a virtual pet lives through the same states in hours instead of days', () => {
  expect(live('bbbbb+.................', { timeUnit: 'HOUR' }).evenings).toBe('----!AAAAAAAADDDDDDDGGG')
})
