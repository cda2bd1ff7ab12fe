import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SmsCode } from './sms-code.ts'

const phone = '13800000001'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a person gets one code a minute, however often they tap the button', async () => {
  const send = vi.fn(async () => ({ code: 0 }))
  const code = new SmsCode('login', { kept: {} }, undefined, send)
  await Promise.all([code.request(phone), code.request(phone)])
  expect(code.secondsLeft).toBe(60)
  await vi.advanceTimersByTimeAsync(59_000)
  await code.request(phone)
  expect(send).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(code.secondsLeft).toBe(0)
  await code.request(phone)
  expect(send).toHaveBeenCalledTimes(2)
  code.dispose()
})

test('after a reload, the form still has the phone number and the countdown', async () => {
  const page = { kept: {} }
  const send = vi.fn(async () => ({ code: 0 }))
  await new SmsCode('login', page, undefined, send).request(phone)
  await vi.advanceTimersByTimeAsync(20_000)
  const reloaded = new SmsCode('login', page, undefined, send)
  expect(reloaded).toMatchObject({ sentTo: phone, secondsLeft: 40 })
  await reloaded.request(phone)
  expect(send).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(40_000)
  expect(reloaded.secondsLeft).toBe(0)
})

test('a refused request or an invalid phone number starts no countdown', async () => {
  const send = vi.fn(async () => ({ code: 1000, message: '该手机号还没有注册' }))
  const code = new SmsCode('login', { kept: {} }, undefined, send)
  await code.request('138')
  expect(send).not.toHaveBeenCalled()
  await code.request(phone)
  expect(send).toHaveBeenCalledWith(phone, 'login')
  expect(code.secondsLeft).toBe(0)
})
