/** A range of whole days: `from` is the first millisecond, and `to` the last. */
export interface DayRange {
  from: number
  to: number
}

export interface Month {
  year: number
  /** 1 to 12. */
  month: number
}

export const firstYear = 1970

export const monthOf = (date: Date): Month => ({ year: date.getFullYear(), month: date.getMonth() + 1 })

/** All months from `firstYear` to the current one. */
export function monthsUntil(now: Date): Month[] {
  const count = (now.getFullYear() - firstYear) * 12 + now.getMonth() + 1
  return Array.from({ length: count }, (_, index) => ({ year: firstYear + Math.floor(index / 12), month: (index % 12) + 1 }))
}

/** The cells of a month in a calendar whose weeks start on Sunday: empty ones before the first day, then the days. */
export function cellsOf({ year, month }: Month): (Date | undefined)[] {
  const empty = new Date(year, month - 1, 1).getDay()
  const last = new Date(year, month, 0).getDate()
  return Array.from({ length: empty + last }, (_, index) => (index < empty ? undefined : new Date(year, month - 1, index - empty + 1)))
}

export function dayOf(date: Date): DayRange {
  return { from: startOf(date, 0), to: startOf(date, 1) - 1 }
}

/** The last `count` days, including today. */
export function lastDays(count: number, now: Date): DayRange {
  return { from: startOf(now, 1 - count), to: startOf(now, 1) - 1 }
}

/** The start of a day. Does not add 24 hours for each day, since daylight saving time makes some days longer or shorter. */
const startOf = (date: Date, daysLater: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater).getTime()
