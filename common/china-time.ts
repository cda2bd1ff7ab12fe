import { day } from './durations.ts'
/** Milliseconds that China's time is ahead of UTC. */
export const chinaOffset = 8 * 3600_000

/** Formats a time as local time in China, without a time zone: "2026-03-07T12:00:00". */
export function chinaTime(at: number): string {
  return new Date(at + chinaOffset).toISOString().slice(0, 19)
}

/** Formats a time for display, as local time in China: "2026-03-07 12:00:00". */
export function formatChinaTime(at: number): string {
  return chinaTime(at).replace('T', ' ')
}

/** Parses a local time in China. Returns NaN for invalid text. */
export function parseChinaTime(text: string): number {
  return Date.parse(`${text.replace(' ', 'T')}+08:00`)
}

/** Returns midnight in China at the start of this day. */
export function chinaDayStart(at: number): number {
  return at - ((at + chinaOffset) % day)
}

/** Returns midnight in China at the start of this week's Monday. */
export function chinaWeekStart(at: number): number {
  const dayStart = chinaDayStart(at)
  return dayStart - ((new Date(dayStart + chinaOffset).getUTCDay() + 6) % 7) * day
}
