import { beforeEach, expect, test, vi } from 'vitest'
import { stored } from '#platform/storage.ts'
import { checkParentPassword, remainingWait, saveParentPassword } from './parent-password.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  stored.clear()
  return () => vi.useRealTimers()
})

test('only the chosen password is accepted, and it is stored as a hash', async () => {
  expect(await checkParentPassword('000000')).toBe(true)
  await saveParentPassword('271828')
  expect(stored.text('teen_mode_password')).not.toContain('271828')
  expect([await checkParentPassword('271829'), await checkParentPassword('271828')]).toEqual([false, true])
})

test('a password from an earlier version is accepted, and then stored as a hash', async () => {
  stored.setText('teen_mode_password', '271828')
  expect([await checkParentPassword('271829'), await checkParentPassword('271828')]).toEqual([false, true])
  expect(stored.text('teen_mode_password')).not.toContain('271828')
  expect(await checkParentPassword('271828')).toBe(true)
})

test('wrong passwords cause longer and longer waits in all tabs, and the right one resets them', async () => {
  await saveParentPassword('271828')
  await Promise.all(['1', '2', '3', '4', '5', '6'].map(digit => checkParentPassword(digit.repeat(6))))
  expect(remainingWait()).toBe(60_000)
  expect(await checkParentPassword('271828')).toBe(false)
  vi.setSystemTime(Date.now() + 60_000)
  expect(await checkParentPassword('111111')).toBe(false)
  expect(remainingWait()).toBe(120_000)
  vi.setSystemTime(Date.now() + 120_000)
  expect([await checkParentPassword('271828'), remainingWait(), await checkParentPassword('111111'), remainingWait()]).toEqual([true, 0, false, 0])
})
