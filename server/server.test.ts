import { once } from 'node:events'
import { type AddressInfo, connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTestServer, type TestServer } from './testing.ts'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer()
})
afterEach(async () => {
  vi.useRealTimers()
  await server.close()
})

test('requests that are too large or too slow are refused, except for uploads', async () => {
  const post = async (path: string, content: string) =>
    (await server.server.http.inject({ method: 'POST', url: path, payload: { content } })).statusCode
  const log = '日志'.repeat(30_000)
  expect(await post('/api/client-log/report', log)).toBe(200)
  expect(await post('/api/auth/sms/send', log)).toBe(413)

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { port } = server.server.http.server.address() as AddressInfo
  const slow = connect(port, '127.0.0.1')
  slow.write('POST /api/auth/sms/send HTTP/1.1\r\nHost: a\r\nContent-Type: application/json\r\nContent-Length: 20\r\n\r\n{')
  const isClosedLater = () => {
    vi.advanceTimersByTime(30_000)
    return slow.closed
  }
  await expect.poll(isClosedLater).toBe(true)
})

test('a stopping server answers the requests that it has received', async () => {
  const stopping = await startTestServer()
  const { server: http } = stopping.server.http
  const line = connect((http.address() as AddressInfo).port, '127.0.0.1')
  const answers = text(line)
  // With fake timers, the server never gives up waiting for open connections.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const ask = (path: string) => `POST ${path} HTTP/1.1\r\nHost: a\r\nContent-Type: application/json\r\nContent-Length: 2\r\n\r\n{`
  line.write(ask('/api/auth/sms/send'))
  await once(http, 'request')
  const stopped = stopping.close()
  await expect.poll(() => http.listening).toBe(false)
  line.write(`}${ask('/api/auth/login/password')}}`)
  expect((await answers).match(/HTTP.*/g)).toEqual(Array(2).fill('HTTP/1.1 200 OK'))
  await stopped
})

test('the writes of one device keep their order while other devices write, too', async () => {
  const { db } = server.app
  const anna = db.inOrder()
  const done: string[] = []
  const note = (what: string) => () => done.push(what)
  await Promise.all([
    ...Array.from({ length: 20 }, () => db.write(async () => {})),
    anna.write(async () => {}).then(note('joins')),
    anna.writeBatched('chat', async () => {}).then(note('says hello')),
    anna.write(async () => {}).then(note('leaves')),
  ])
  expect(done).toEqual(['joins', 'says hello', 'leaves'])
})
