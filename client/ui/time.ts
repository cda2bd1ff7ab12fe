import { createAtom } from 'mobx'
import { chinaOffset, parseChinaTime } from '#common/china-time.ts'
import { day, minute } from '#common/durations.ts'
import { language, texts } from './language.ts'

const t = texts({
  justNow: ['刚刚', 'Just now'],
  minutesAgo: [(minutes: number) => `${minutes} 分钟前`, minutes => `${minutes} min ago`],
  hoursAgo: [(hours: number) => `${hours} 小时前`, hours => `${hours} h ago`],
  daysAgo: [(days: number) => `${days} 天前`, days => (days === 1 ? '1 day ago' : `${days} days ago`)],
  today: ['今天', 'Today'],
  yesterday: ['昨天', 'Yesterday'],
  inChina: [(time: string) => `${time}（北京时间）`, time => `${time} Beijing time`],
})

let timer: ReturnType<typeof setInterval> | undefined
const tick = () => currentMinute.reportChanged()
const currentMinute = createAtom(
  'current minute',
  () => {
    timer = setInterval(tick, minute)
    // Updates the time when the app becomes visible, since a phone that was asleep may have missed midnight.
    document.addEventListener('visibilitychange', tick)
  },
  () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', tick)
  },
)

/** Returns the current time. MobX observers that call this render again every minute. */
export function currentTime(): Date {
  currentMinute.reportObserved()
  return new Date()
}

/** "07" */
export const twoDigits = (number: number): string => String(number).padStart(2, '0')

/** "14:05" */
export const formatClock = (date: Date): string => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

/** "2026-03-07 14:05:09" */
export function formatExactTime(time: number): string {
  const date = new Date(time)
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())} ${formatClock(date)}:${twoDigits(date.getSeconds())}`
}

/**
 * Shows a time that the server has formatted as local time in China. Adds the time zone if the device's time differs:
 * "2026-03-07 14:05（北京时间）". `start` and `end`: the part to show, as in `slice`.
 */
export function showChinaTime(time = '', start = 0, end?: number): string {
  const shown = time.slice(start, end)
  const isLocal = new Date(parseChinaTime(time)).getTimezoneOffset() * minute === -chinaOffset
  return isLocal || !time ? shown : t.inChina(shown)
}

/** "14:05" today, "03-07 14:05" this year, "25-03-07 14:05" in earlier years. "" without a time. */
export function formatConversationTime(time: number | undefined, now = currentTime()): string {
  if (!time) return ''
  const date = new Date(time)
  const clock = formatClock(date)
  if (date.toDateString() === now.toDateString()) return clock
  const day = `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())} ${clock}`
  return date.getFullYear() === now.getFullYear() ? day : `${twoDigits(date.getFullYear() % 100)}-${day}`
}

/** Formats a time in the past, such as "5 分钟前". From a week on, returns the date, or the result of `older`. */
export function formatTimeAgo(time: number, now = currentTime(), older = formatDay): string {
  return daysBetween(time, now) === 1 ? t.yesterday : formatAge(time, now, older)
}

const daysBetween = (time: number, now: Date) => Math.floor((now.getTime() - time) / day)

/** Like `formatTimeAgo`, but always with numbers: "1 天前" instead of "昨天", and "03-07". */
export function formatAge(time: number, now = currentTime(), older: typeof formatDay = formatMonthAndDay): string {
  const minutes = Math.floor((now.getTime() - time) / 60_000)
  if (minutes < 1) return t.justNow
  if (minutes < 60) return t.minutesAgo(minutes)
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return t.hoursAgo(hours)
  const days = daysBetween(time, now)
  return days < 7 ? t.daysAgo(days) : older(time, now)
}

const formatMonthAndDay = (time: number) => formatExactTime(time).slice(5, 10)

/** "03-07 14:05" this year, "2025-03-07" in earlier years. */
export function formatDayAndClock(time: number, now = currentTime()): string {
  const exact = formatExactTime(time)
  return new Date(time).getFullYear() === now.getFullYear() ? exact.slice(5, 16) : exact.slice(0, 10)
}

/** Formats the heading above the items of a day: "今天", "昨天", "3 月 7 日", "2025 年 3 月 7 日". */
export function formatDay(time: number, now = currentTime()): string {
  const date = new Date(time)
  if (date.toDateString() === now.toDateString()) return t.today
  if (date.toDateString() === new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1).toDateString()) return t.yesterday
  const isThisYear = date.getFullYear() === now.getFullYear()
  if (language.current === 'en') return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: isThisYear ? undefined : 'numeric' })
  return `${isThisYear ? '' : `${date.getFullYear()} 年 `}${date.getMonth() + 1} 月 ${date.getDate()} 日`
}
