import { twoDigits } from '#ui/time.ts'

/** Formats a playing time: 03:07, or 01:00:05 from one hour on. */
export function formatPlayTime(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return (parts[0] ? parts : parts.slice(1)).map(twoDigits).join(':')
}
