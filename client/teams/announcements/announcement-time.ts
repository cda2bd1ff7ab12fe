import { formatClock, formatExactTime } from '#ui/time.ts'

const written = (time: string, write: (date: Date) => string): string => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : write(date)
}

/** "3/7 09:05" */
export const shortTime = (time: string): string => written(time, date => `${date.getMonth() + 1}/${date.getDate()} ${formatClock(date)}`)

/** "2026-03-07 09:05" */
export const fullTime = (time: string): string => written(time, date => formatExactTime(date.getTime()).slice(0, 16))
