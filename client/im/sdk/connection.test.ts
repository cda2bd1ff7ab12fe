import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImRequest } from '#common/im/operations.ts'
import { Connection } from './connection.ts'

/** Answers everything, unless it is dead: then it only looks alive, as after a sleep. */
class FakeSocket {
  static all: FakeSocket[] = []
  static refuses = false
  readyState = 1
  isDead = false
  readonly asked: string[] = []
  onopen: (() => void) | null = null
  onclose: (() => void) | null = null
  onmessage = (_: { data: string }) => {}

  constructor() {
    FakeSocket.all.push(this)
    setTimeout(() => (FakeSocket.refuses ? this.onclose?.() : this.onopen?.()), 10)
  }

  send(text: string): void {
    const { id, op } = JSON.parse(text) as ImRequest
    this.asked.push(op)
    const reply = { id, code: 0, data: op === 'login' ? { seq: 0, fullReload: false, serverTime: 0 } : op }
    if (!this.isDead) setTimeout(() => this.onmessage({ data: JSON.stringify(reply) }), 10)
  }

  close(): void {}
}

let connection: Connection
beforeEach(() => {
  vi.useFakeTimers()
  FakeSocket.all = []
  FakeSocket.refuses = false
  const nothing = () => {}
  connection = new Connection({
    WebSocket: FakeSocket as never,
    address: () => '',
    credentials: () => ({ accountId: 'me', imToken: '' }),
    signedIn: nothing,
    refused: nothing,
    lost: nothing,
    received: nothing,
    sent: nothing,
  })
  connection.open()
})
afterEach(() => {
  connection.close()
  vi.useRealTimers()
})

test('a socket that died in its sleep is replaced within seconds, and what was asked is asked again, unless that would do harm', async () => {
  await vi.advanceTimersByTimeAsync(50)
  const [first] = FakeSocket.all
  if (first) first.isDead = true
  const answers = [connection.request('getFriendList'), connection.request('clearHistory', {})]
  connection.wake()
  await vi.advanceTimersByTimeAsync(4100)
  expect(FakeSocket.all[1]?.asked).toEqual(['login', 'getFriendList'])
  expect((await Promise.all(answers)).map(({ code }) => code)).toEqual([0, -1])
})

test('waking up after a long sleep does not even ask whether the socket lives', async () => {
  await vi.advanceTimersByTimeAsync(50)
  vi.setSystemTime(Date.now() + 3600_000)
  connection.wake()
  await vi.advanceTimersByTimeAsync(50)
  expect(FakeSocket.all.map(({ asked }) => asked)).toEqual([['login'], ['login']])
})

test('without a network it tries less and less often, until the network is back', async () => {
  connection.close()
  FakeSocket.refuses = true
  connection.open()
  await vi.advanceTimersByTimeAsync(10_000)
  const early = FakeSocket.all.length
  await vi.advanceTimersByTimeAsync(60_000)
  const late = FakeSocket.all.length - early
  // Pauses differ by chance: between 4 and 12 seconds in the end.
  expect([early > 4, early < 10, late > 4, late < 16]).toEqual([true, true, true, true])

  const answer = connection.request('getFriendList')
  FakeSocket.refuses = false
  connection.wake()
  await vi.advanceTimersByTimeAsync(50)
  expect(await answer).toMatchObject({ code: 0, data: 'getFriendList' })
})

test('a question that nobody answers in time fails', async () => {
  connection.close()
  FakeSocket.refuses = true
  connection.open()
  const answer = connection.request('getFriendList')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await answer).toMatchObject({ code: -1, errorDetails: 'channel-error' })
})
