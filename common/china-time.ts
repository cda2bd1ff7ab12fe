import { day } from './durations.ts'
/** China's clocks are so far ahead of UTC. */
export const chinaOffset = 8 * 3600_000

/** Wall clock in China, without a zone: "2026-03-07T12:00:00". */
export function chinaTime(at: number): string {
  return new Date(at + chinaOffset).toISOString().slice(0, 19)
}

/** The same, ready to be shown: "2026-03-07 12:00:00". */
export function shownChinaTime(at: number): string {
  return chinaTime(at).replace('T', ' ')
}

/** The moment that such a wall clock means; NaN for any other text. */
export function readChinaTime(text: string): number {
  return Date.parse(`${text.replace(' ', 'T')}+08:00`)
}

/** The moment at which this day began there. */
export function chinaDayStart(at: number): number {
  return at - ((at + chinaOffset) % day)
}

/** The moment at which its Monday began. */
export function chinaWeekStart(at: number): number {
  const dayStart = chinaDayStart(at)
  return dayStart - ((new Date(dayStart + chinaOffset).getUTCDay() + 6) % 7) * day
}
