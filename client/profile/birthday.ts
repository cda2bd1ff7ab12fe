import { twoDigits } from '#ui/time.ts'

export interface Day {
  year: number
  month: number
  day: number
}

export const firstYear = 1900

export const dayOf = (date: Date): Day => ({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() })

/** Years. The date picker starts at this age, which is near that of most people. */
const usualAge = 25

/** Reads a birthday in the format of a profile, such as "1990-01-31". Returns a default date if the text is empty or not valid. */
export function readBirthday(text: string, today: Day): Day {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text)?.map(Number) ?? []
  return year && month && day && year >= firstYear ? toValidDay({ year, month, day }, today) : { year: today.year - usualAge, month: 1, day: 1 }
}

export const writeBirthday = ({ year, month, day }: Day): string => [year, twoDigits(month), twoDigits(day)].join('-')

/** The last month that can be chosen. A birthday cannot be in the future. */
export const lastMonth = ({ year }: Day, today: Day): number => (year >= today.year ? today.month : 12)
export const lastDay = (of: Day, today: Day): number =>
  of.year >= today.year && of.month >= today.month ? today.day : new Date(of.year, of.month, 0).getDate()

/** Replaces a date that does not exist, or is in the future, by the last valid one before it. */
export function toValidDay({ year, month, day }: Day, today: Day): Day {
  const near = { year: Math.min(year, today.year), month: 1, day: 1 }
  near.month = Math.min(month, lastMonth(near, today))
  near.day = Math.min(day, lastDay(near, today))
  return near
}
