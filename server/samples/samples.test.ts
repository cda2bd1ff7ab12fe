import { expect, test } from 'vitest'
import type { CirclePost } from '#common/circle.ts'
import type { ListPage } from '#common/pages.ts'
import { hashCost } from '#server/auth/secrets.ts'
import { startTestServer } from '#server/testing.ts'
import { addSampleAccounts } from './accounts.ts'

test('a new server creates four sample accounts with a history once, and only if it stands alone', async () => {
  hashCost.N = 16
  const server = await startTestServer(undefined, undefined, { databaseUrl: undefined })
  for (const forOthers of [{ smsUrl: 'https://sms.example.com' }, { databaseUrl: 'postgres://db.example.com/tovrel' }]) {
    expect(await addSampleAccounts({ ...server.app, settings: { ...server.app.settings, ...forOthers } })).toEqual([])
  }
  const [first, ...others] = await addSampleAccounts(server.app)
  expect(others).toHaveLength(3)
  const signIn = { account: first?.account, password: first?.password, deviceId: 'a' }
  const { data } = await server.call<{ avatar: string; token: string }>('POST', '/api/auth/login/password', signIn)
  expect((await server.server.http.inject(data?.avatar ?? '')).headers['content-type']).toBe('image/png')
  const feed = await server.call<ListPage<CirclePost>>('GET', '/api/circle/feed/square', undefined, data?.token)
  expect(feed.data?.list[0]).toMatchObject({ likeCount: 2, commentCount: 1, mediaList: [{ url: expect.stringMatching(/^\/files\/circle\//) }] })
  const pets = await server.call('GET', '/api/spirit/sync', undefined, data?.token)
  expect(pets.data).toMatchObject([{ spirit: { name: '团团' } }])
  const orders = await server.call('GET', '/api/mall/orders?status=SHIPPED', undefined, data?.token)
  expect(orders.data).toMatchObject({ list: [{ item: { productId: 'mug' } }] })
  expect(await addSampleAccounts(server.app)).toEqual([])
  await server.close()
})
