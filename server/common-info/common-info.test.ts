import { afterAll, beforeAll, expect, test } from 'vitest'
import { agreementTitles } from '#common/common-info.ts'
import { ImCode } from '#common/im/codes.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'
import { info, updateFor } from './content.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test.each(Object.entries(agreementTitles))(
  'people can read the agreement %s without signing in, in both languages, and it runs no scripts',
  async (kind, titles) => {
    for (const [index, language] of ['zh', 'en'].entries()) {
      const url = `/api/common/agreement/${kind}`
      const { data } = (await server.server.http.inject({ url, headers: { 'accept-language': language } })).json()
      expect(data).toMatchObject({ title: titles[index], content: expect.stringContaining('<h2>') })
      expect(/\p{Script=Han}/u.test(data.content)).toBe(language === 'zh')
      expect(data.content).not.toMatch(/<script|\son\w+=|javascript:/i)
    }
  },
)

test('the configuration for the app allows uploads, and contains no secrets', async () => {
  const { data } = await server.call('GET', '/api/common/config')
  expect(data).toMatchObject({ oss: { platform: 'eos', enabled: true, directUploadEnabled: false } })
  expect(JSON.stringify(data)).not.toMatch(/accessKey|secret|token/i)
})

test.each([
  ['older', 9, 'APK', false],
  ['too old', 4, 'APK', true],
  ['the newest', 10, 'NONE', false],
  ['newer than the server', 11, 'NONE', false],
])('the server knows whether a build that is %s needs an update', (_, code, updateMode, forceUpdate) => {
  const release = { ...info.release, oldestUsableCode: 5 }
  expect(updateFor(code, 'zh', { name: '2', code: 10 }, { ...info, release })).toMatchObject({
    updateMode,
    forceUpdate,
    hasUpdate: updateMode !== 'NONE',
  })
})

test('the server takes ten error reports an hour from each network, even behind a proxy', async () => {
  const report = async (from = '203.0.113.1') => {
    const payload = { content: '用户主动上报' }
    const headers = { 'x-forwarded-for': from }
    return (await server.server.http.inject({ method: 'POST', url: '/api/client-log/report', headers, payload })).json().code
  }
  for (let count = 0; count < 10; count++) expect(await report()).toBe(0)
  expect(await report()).toBe(ImCode.tooOften)
  expect(await report('203.0.113.2')).toBe(0)

  for (let count = 0; count < 10; count++) expect(await report(`2001:db8:0:1::${count}`)).toBe(0)
  expect(await report('2001:DB8::ff:ffff:0:0:1')).toBe(ImCode.tooOften)
  expect(await report('2001:db8:0:100::1')).toBe(0)
  await server.advance(3600_000)
  expect(await report()).toBe(0)
})
