import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ImClient } from './client.ts'
import { MemoryDatabase } from './store/memory-database.ts'
import { FakeService } from './testing.ts'

let service: FakeService
let client: ImClient
beforeEach(async () => {
  vi.useFakeTimers()
  service = new FakeService()
  client = new ImClient({
    address: () => '',
    WebSocket: service.WebSocket,
    openDatabase: async () => new MemoryDatabase(),
    upload: async () => ({ url: '' }),
  })
  const signedIn = client.login('me', 'token')
  await vi.advanceTimersByTimeAsync(100)
  await signedIn
})
afterEach(() => {
  void client.logout()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['the service cannot be reached', true, 1000],
  ['the device has no network', false, 300],
])('when %s, who changes something soon hears of it, and nothing happens behind their back later', async (_, onLine, within) => {
  service.isAway = true
  service.sockets[0]?.onclose?.()
  vi.stubGlobal('navigator', { onLine })
  const blocked = client.call('addUserToBlockList', { accountId: 'ann' })
  const asked = client.call('getDndConfig')
  await vi.advanceTimersByTimeAsync(within)
  expect(await blocked).toMatchObject({ code: -1 })

  service.isAway = false
  await vi.advanceTimersByTimeAsync(10_000)
  // A question can wait, as long as there is hope.
  expect((await asked).code).toBe(onLine ? 0 : -1)
  expect(service.asked.flat()).not.toContain('addUserToBlockList')
})
