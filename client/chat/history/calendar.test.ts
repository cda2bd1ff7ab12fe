import { beforeEach, expect, test } from 'vitest'
import { language } from '#ui/language.ts'
import { cellsOf, dayOf, lastDays, monthsUntil } from './calendar.ts'
import { formatDate, formatMessageTime } from './times.ts'

const now = new Date(2026, 2, 7, 12)
beforeEach(() => language.choose('zh'))

test('a month in the calendar has empty cells up to the weekday of its first day', () => {
  expect(cellsOf({ year: 2026, month: 3 })[0]?.getDate()).toBe(1)
  const february = cellsOf({ year: 2024, month: 2 })
  expect([february.indexOf(undefined), february.findIndex(Boolean), february.length]).toEqual([0, 4, 33])
  expect([monthsUntil(now)[0], monthsUntil(now).at(-1)]).toEqual([
    { year: 1970, month: 1 },
    { year: 2026, month: 3 },
  ])
})

test('a search in the last days includes today', () => {
  expect(lastDays(1, now)).toEqual(dayOf(now))
  expect(lastDays(7, now)).toEqual({ from: new Date(2026, 2, 1).getTime(), to: new Date(2026, 2, 8).getTime() - 1 })
})

test.each([
  [new Date(2026, 2, 7, 9, 5), '09:05', '09:05', '3月7日', '03/07'],
  [new Date(2026, 0, 3, 18, 30), '01月03日 18:30', '01/03/ 18:30', '1月3日', '01/03'],
  [new Date(2025, 11, 31, 8, 0), '2025年12月31日 08:00', '25/12/31/ 08:00', '2025年12月31日', '25/12/31'],
])('a found message from %s shows the time "%s", or "%s" in English', (date, time, english, day, englishDay) => {
  const told = () => [formatMessageTime(date.getTime(), now), formatDate(date.getTime(), now)]
  expect(told()).toEqual([time, day])
  language.choose('en')
  expect(told()).toEqual([english, englishDay])
})
