import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ReplyCode } from '#common/reply.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await server.close()
})

const phone = '13911112222'
const failed = { code: ReplyCode.refused, message: '短信没有发出去，请重试' }

test.each([
  ['accepts the message', 200, { code: 0 }, { message: '验证码已发送，请一分钟后再试' }],
  ['refuses the message', 500, failed, failed],
  ['does not respond', undefined, failed, failed],
])('when the SMS gateway %s, the person gets the right reply', async (_, status, reply, next) => {
  const asked: unknown[] = []
  const patience = new AbortController()
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(patience.signal)
  const gateway = createServer(async (request, response) => {
    asked.push(await json(request))
    if (status) response.writeHead(status).end()
    else patience.abort()
  }).listen(0, '127.0.0.1')
  await once(gateway, 'listening')
  server.app.settings.smsUrl = `http://127.0.0.1:${(gateway.address() as AddressInfo).port}/send?key=1`
  const send = () => server.call('POST', '/api/auth/sms/send', { phone, type: 'register' })
  expect(await send()).toEqual(reply)
  expect(asked).toEqual([{ phone, text: expect.stringMatching(/^Tovrel验证码：\d{6}，5分钟内有效/) }])
  // After a failure, the next code can be requested at once.
  expect(await send()).toMatchObject(next)
  gateway.close().closeAllConnections()
})
