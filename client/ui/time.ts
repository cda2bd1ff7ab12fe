const two = (number: number) => String(number).padStart(2, '0')

/** "14:05" */
export const formatClock = (date: Date): string => `${two(date.getHours())}:${two(date.getMinutes())}`

/** "14:05" today, "03-07 14:05" in this year, "25-03-07 14:05" before it; "" without a time. */
export function formatConversationTime(time: number | undefined, now = new Date()): string {
  if (!time) return ''
  const date = new Date(time)
  const clock = formatClock(date)
  if (date.toDateString() === now.toDateString()) return clock
  const day = `${two(date.getMonth() + 1)}-${two(date.getDate())} ${clock}`
  return date.getFullYear() === now.getFullYear() ? day : `${two(date.getFullYear() % 100)}-${day}`
}
