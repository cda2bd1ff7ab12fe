import { expect, test } from 'vitest'
import { effort } from './auth/secrets.ts'
import { addSampleAccounts } from './sample-accounts.ts'
import { startTestServer } from './testing.ts'

test('a server that nobody uses yet gets three friends with a team, and tells once how to sign in', async () => {
  effort.N = 16
  const server = await startTestServer()
  const [first, ...others] = await addSampleAccounts(server.app)
  expect(others).toHaveLength(2)
  const signIn = { account: first?.phone, password: first?.password, deviceId: 'a' }
  const { data } = await server.call<{ avatar: string }>('POST', '/api/auth/login/password', signIn)
  expect((await server.server.http.inject(data?.avatar ?? '')).headers['content-type']).toBe('image/png')
  expect(await addSampleAccounts(server.app)).toEqual([])
  await server.close()
})
