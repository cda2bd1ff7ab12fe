import { twoDigits } from '#ui/time.ts'

/** How long something plays: 03:07, and 01:00:05 from an hour on. */
export function formatPlayTime(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return (parts[0] ? parts : parts.slice(1)).map(twoDigits).join(':')
}
