import { formatClock } from '#ui/time.ts'

const two = (number: number) => String(number).padStart(2, '0')

const written = (time: string, write: (date: Date) => string): string => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : write(date)
}

/** "3/7 09:05" */
export const shortTime = (time: string): string => written(time, date => `${date.getMonth() + 1}/${date.getDate()} ${formatClock(date)}`)

/** "2026-03-07 09:05" */
export const fullTime = (time: string): string =>
  written(time, date => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())} ${formatClock(date)}`)
