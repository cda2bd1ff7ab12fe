/** A stretch of whole days: from the first moment of one to the last of another. */
export interface Days {
  from: number
  to: number
}

export interface Month {
  year: number
  /** From 1. */
  month: number
}

export const firstYear = 1970

export const monthOf = (date: Date): Month => ({ year: date.getFullYear(), month: date.getMonth() + 1 })

/** Every month up to this one. */
export function monthsUntil(now: Date): Month[] {
  const count = (now.getFullYear() - firstYear) * 12 + now.getMonth() + 1
  return Array.from({ length: count }, (_, index) => ({ year: firstYear + Math.floor(index / 12), month: (index % 12) + 1 }))
}

/** Its days, after as many empty places as the first week needs; weeks begin on Sunday. */
export function placesOf({ year, month }: Month): (Date | undefined)[] {
  const empty = new Date(year, month - 1, 1).getDay()
  const last = new Date(year, month, 0).getDate()
  return Array.from({ length: empty + last }, (_, index) => (index < empty ? undefined : new Date(year, month - 1, index - empty + 1)))
}

export function dayOf(date: Date): Days {
  return { from: startOf(date, 0), to: startOf(date, 1) - 1 }
}

/** Today and the days before it, so many in all. */
export function lastDays(count: number, now: Date): Days {
  return { from: startOf(now, 1 - count), to: startOf(now, 1) - 1 }
}

/** Days are not all equally long. */
const startOf = (date: Date, daysLater: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater).getTime()
