import { expect, test } from 'vitest'
import { readBirthday, toValidDay, writeBirthday } from './birthday.ts'

const today = { year: 2026, month: 3, day: 7 }

test.each([
  ['1996-04-18', '1996-04-18'],
  ['', '2001-01-01'],
  ['18 April', '2001-01-01'],
  ['1899-12-31', '2001-01-01'],
  ['2031-01-01', '2026-01-01'],
])('the birthday "%s" is shown as %s', (text, shown) => {
  expect(writeBirthday(readBirthday(text, today))).toBe(shown)
})

test.each([
  [{ year: 2024, month: 2, day: 31 }, '2024-02-29'],
  [{ year: 2023, month: 2, day: 29 }, '2023-02-28'],
  [{ year: 2026, month: 12, day: 5 }, '2026-03-05'],
  [{ year: 2026, month: 3, day: 8 }, '2026-03-07'],
])('the wheels for a birthday skip days that do not exist or are in the future: %j', (turned, day) => {
  expect(writeBirthday(toValidDay(turned, today))).toBe(day)
})
