import { language } from '#ui/language.ts'
import { currentTime, formatClock, twoDigits } from '#ui/time.ts'

const isThisYear = (date: Date, now: Date) => date.getFullYear() === now.getFullYear()

/** The time of a found message, without the date if it is from today, and without the current year. */
export function formatMessageTime(time: number, now = currentTime()): string {
  const date = new Date(time)
  const clock = formatClock(date)
  if (date.toDateString() === now.toDateString()) return clock
  const [year, month, day] = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())]
  if (language.current === 'en') return `${isThisYear(date, now) ? '' : `${twoDigits(year % 100)}/`}${month}/${day}/ ${clock}`
  return `${isThisYear(date, now) ? '' : `${year}年`}${month}月${day}日 ${clock}`
}

/** Formats a day. Leaves out the current year. */
export function formatDate(time: number, now = currentTime()): string {
  const date = new Date(time)
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  if (language.current === 'en') return `${isThisYear(date, now) ? '' : `${twoDigits(year % 100)}/`}${twoDigits(month)}/${twoDigits(day)}`
  return `${isThisYear(date, now) ? '' : `${year}年`}${month}月${day}日`
}
