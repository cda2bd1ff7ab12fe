import { afterAll, beforeAll, expect, test } from 'vitest'
import type { QrLoginState, QrTicket } from '#common/qr-login.ts'
import { ReplyCode } from '#common/reply.ts'
import { startTestServer, TestAccount, type TestServer } from '#server/testing.ts'
import { clientName } from './client-name.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

async function showCode() {
  const { data } = await server.call<QrTicket>('POST', '/api/auth/qr/create')
  if (!data) throw new Error('no ticket')
  const { ticket, key } = data
  return {
    ticket,
    poll: async (by = key) => (await server.call<QrLoginState>('POST', '/api/auth/qr/poll', { key: by, deviceId: 'computer' })).data,
    scan: (who: TestAccount) => who.post('/api/auth/qr/scan', { ticket }),
    answer: (who: TestAccount, confirm = true) => who.post('/api/auth/qr/confirm', { ticket, confirm }),
  }
}
const refused = { code: ReplyCode.refused }

test('a person who scans a code and confirms is signed in on the computer once, and stays signed in on the phone', async () => {
  const anna = await server.account()
  const phone = await anna.connect()
  const code = await showCode()
  expect(await code.poll()).toEqual({ state: 'waiting' })
  expect(await code.scan(anna)).toMatchObject({ code: 0, data: { ticket: code.ticket, loginClient: 'desktop' } })
  expect(await code.poll()).toEqual({ state: 'scanned' })
  expect(await code.answer(anna)).toEqual({ code: 0 })
  expect(await code.answer(anna)).toMatchObject(refused)

  const both = await Promise.all([code.poll(), code.poll()])
  const signedIn = both.find(state => state?.state === 'confirmed')
  expect(both.map(state => state?.state).sort()).toEqual(['confirmed', 'over'])
  if (signedIn?.state !== 'confirmed') return
  const { account, token, imToken } = signedIn.answer
  expect(account).toBe(anna.id)
  const computer = await new TestAccount(server, account, token, imToken).connect()
  expect([await computer.ask('getTotalUnreadCount'), await phone.ask('getTotalUnreadCount')]).toEqual([0, 0])
})

test('only the first account that scans a code can confirm it, and the ticket alone signs nobody in', async () => {
  const [anna, thief] = [await server.account(), await server.account()]
  const code = await showCode()
  expect(await code.answer(thief)).toMatchObject(refused)
  await code.scan(anna)
  for (const attempt of [code.scan(thief), code.answer(thief), code.answer(thief, false)]) expect(await attempt).toMatchObject(refused)
  expect(await code.scan(anna)).toMatchObject({ code: 0 })
  await code.answer(anna)
  expect(await code.poll(code.ticket)).toEqual({ state: 'over' })
  expect(await code.poll()).toMatchObject({ state: 'confirmed', answer: { account: anna.id } })
})

test('a declined code expires immediately, others after two minutes for each step', async () => {
  const anna = await server.account()
  const refusedCode = await showCode()
  await refusedCode.scan(anna)
  await refusedCode.answer(anna, false)
  expect([await refusedCode.poll(), await refusedCode.answer(anna)]).toMatchObject([{ state: 'over' }, refused])

  const [slow, late] = [await showCode(), await showCode()]
  await server.advance(119_000)
  await slow.scan(anna)
  await server.advance(119_000)
  expect([await slow.answer(anna), await late.scan(anna), await late.poll()]).toMatchObject([{ code: 0 }, refused, { state: 'over' }])
  await server.advance(2000)
  expect(await slow.poll()).toEqual({ state: 'over' })
})

test.each([
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36 Edg/126.0.0.0', 'Windows Edge'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Safari/605.1.15', 'Mac Safari'],
  ['领红包 的页面', ''],
])('the user agent "%s" is shown as "%s"', (userAgent, name) => expect(clientName(userAgent)).toBe(name))
