import { afterAll, beforeAll, expect, test } from 'vitest'
import WebSocket from 'ws'
import { ImClient } from '#client/im/sdk/client.ts'
import { MemoryDatabase } from '#client/im/sdk/store/memory-database.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('a client signs in, asks, and hears of what happens', async () => {
  const anna = await server.account()
  const address = server.server.http.server.address()
  const client = new ImClient({
    address: () => `ws://127.0.0.1:${typeof address === 'object' ? address?.port : 0}/im`,
    WebSocket: WebSocket as never,
    openDatabase: async () => new MemoryDatabase(),
    upload: async () => ({ url: '' }),
  })
  const seen: string[] = []
  client.on('onBlockListRemoved', ({ accountId }) => seen.push(accountId))
  expect(await client.login(anna.id, anna.imToken)).toEqual({ code: 0 })
  await server.app.db.write(tx => tx.deliver(anna.id, 'onBlockListRemoved', { accountId: 'b' }))
  expect(await client.call('getUserList', { accountIds: [anna.id] })).toMatchObject({ code: 0 })
  await expect.poll(() => [client.status, ...seen]).toEqual(['logined', 'b'])
  await client.logout()
})
