import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('a device that comes back gets what it missed, in order and once, then what is new', async () => {
  const anna = await server.account()
  const deliver = (accountId: string) => server.app.db.write(tx => tx.deliver(anna.id, 'onBlockListRemoved', { accountId }))
  const device = await anna.connect()
  await deliver('a')
  expect(await device.next('onBlockListRemoved')).toEqual({ accountId: 'a' })
  device.close()
  await device.closed
  await deliver('b')
  await deliver('c')
  const again = await anna.connect(1)
  await deliver('d')
  const seen = [await again.next('onBlockListRemoved'), await again.next('onBlockListRemoved'), await again.next('onBlockListRemoved')]
  expect(seen.map(event => event.accountId)).toEqual(['b', 'c', 'd'])
})
