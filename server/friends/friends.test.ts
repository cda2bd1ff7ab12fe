import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestServer, type TestServer } from '#server/testing.ts'
import { makeFriends } from './friends.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('a friendship made twice exists once, for both', async () => {
  const [anna, bert] = [await server.account(), await server.account()]
  for (let time = 0; time < 2; time++) await server.app.db.write(tx => makeFriends(tx, anna.id, bert.id))
  for (const [me, other] of [
    [anna, bert],
    [bert, anna],
  ] as const) {
    const device = await me.connect()
    expect((await device.ask('getFriendList')).map(friend => friend.accountId)).toEqual([other.id])
  }
})
