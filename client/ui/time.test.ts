import { autorun } from 'mobx'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { language } from './language.ts'
import { formatAge, formatConversationTime, formatDay, formatDayAndClock, formatTimeAgo, showChinaTime } from './time.ts'

const now = new Date(2026, 2, 7, 12)
beforeEach(() => language.choose('zh'))

test.each([
  [new Date(2026, 2, 7, 0, 5), '00:05'],
  [new Date(2026, 1, 7, 23, 59), '02-07 23:59'],
  [new Date(2009, 2, 7, 9, 0), '09-03-07 09:00'],
])('%s is shown as %s', (time, text) => {
  expect(formatConversationTime(time.getTime(), now)).toBe(text)
})

test.each([
  [new Date(2026, 2, 7, 11, 59, 1), '刚刚', '今天', 'Today'],
  [new Date(2026, 2, 7, 11, 0, 1), '59 分钟前', '今天', 'Today'],
  [new Date(2026, 2, 6, 13), '23 小时前', '昨天', 'Yesterday'],
  [new Date(2026, 2, 5, 13), '昨天', '3 月 5 日', '5 Mar'],
  [new Date(2026, 2, 1, 11), '6 天前', '3 月 1 日', '1 Mar'],
  [new Date(2025, 11, 31), '2025 年 12 月 31 日', '2025 年 12 月 31 日', '31 Dec 2025'],
])('%s was %s, and is listed under %s', (date, ago, day, englishDay) => {
  expect([formatTimeAgo(date.getTime(), now), formatDay(date.getTime(), now)]).toEqual([ago, day])
  language.choose('en')
  expect(formatDay(date.getTime(), now)).toBe(englishDay)
})

test.each([
  [new Date(2026, 2, 1, 11), '6 天前'],
  [new Date(2026, 1, 7, 9, 5), '02-07 09:05'],
  [new Date(2025, 11, 31, 9, 5), '2025-12-31'],
])('an older post shows its date: %s is %s', (date, text) => {
  expect(formatTimeAgo(date.getTime(), now, formatDayAndClock)).toBe(text)
})

test.each([
  [new Date(2026, 2, 7, 12, 5), '刚刚', 'Just now'],
  [new Date(2026, 2, 6, 12), '1 天前', '1 day ago'],
  [new Date(2026, 1, 28, 12, 1), '6 天前', '6 days ago'],
  [new Date(2026, 1, 28, 12), '02-28', '02-28'],
])('as a number, the age of %s is %s', (date, age, englishAge) => {
  expect(formatAge(date.getTime(), now)).toBe(age)
  language.choose('en')
  expect(formatAge(date.getTime(), now)).toBe(englishAge)
})

test.each([
  ['2026-07-01 12:00:00', '07-01 12:00', '07-01 12:00'],
  ['2026-01-01 12:00:00', '01-01 12:00（北京时间）', '01-01 12:00 Beijing time'],
  [undefined, '', ''],
])("on a device that has China's time only in summer, the server's time %s is shown as %s", (time, text, englishText) => {
  const offset = vi.spyOn(Date.prototype, 'getTimezoneOffset').mockImplementation(function (this: Date) {
    return this.getUTCMonth() === 6 ? -480 : -420
  })
  onTestFinished(() => offset.mockRestore())
  expect(showChinaTime(time, 5, 16)).toBe(text)
  language.choose('en')
  expect(showChinaTime(time, 5, 16)).toBe(englishText)
})

test.each([
  ['the app stays open', () => vi.advanceTimersByTime(60_000)],
  [
    'a phone wakes up',
    () => {
      vi.setSystemTime(new Date(2026, 2, 8, 8))
      document.dispatchEvent(new Event('visibilitychange'))
    },
  ],
])('after midnight, a time on the screen also shows its date when %s', (_, wait) => {
  vi.useFakeTimers({ now: new Date(2026, 2, 7, 23, 59, 30) })
  vi.stubGlobal('document', new EventTarget())
  const written = Date.now()
  const shown: string[] = []
  onTestFinished(autorun(() => shown.push(formatConversationTime(written))))
  wait()
  expect(shown).toEqual(['23:59', '03-07 23:59'])
})
