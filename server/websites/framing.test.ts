import { afterEach, expect, test, vi } from 'vitest'
import { allowsFraming } from './framing.ts'

/** Simulated DNS. All other hosts have a public address. */
const addresses: Record<string, string> = { inside: '10.0.0.5', mapped: '::ffff:127.0.0.1', '169.254.169.254': '169.254.169.254' }
vi.mock('node:dns/promises', () => ({ lookup: async (host: string) => [{ address: addresses[host] ?? '93.184.215.14' }] }))
afterEach(() => vi.unstubAllGlobals())

type Answer = [status: number, headers?: Record<string, string>]

test.each<[string, string, Record<string, Answer>, boolean]>([
  ['a site that says nothing about it', 'news.cn', { 'https://news.cn/': [200] }, true],
  ['one that allows all', 'a.cn', { 'https://a.cn/': [200, { 'content-security-policy': "default-src 'self'; frame-ancestors *" }] }, true],
  ['one that allows itself', 'a.cn', { 'https://a.cn/': [200, { 'content-security-policy': "frame-ancestors 'self'" }] }, false],
  ['one that allows nobody', 'a.cn', { 'https://a.cn/': [200, { 'X-Frame-Options': 'DENY' }] }, false],
  ['one that has moved', 'a.cn', { 'https://a.cn/': [301, { location: 'https://www.a.cn/' }], 'https://www.a.cn/': [200] }, true],
  ['one that answers no questions', 'a.cn', { 'https://a.cn/': [403] }, false],
  ['one that is away', 'a.cn', {}, false],
])('%s', async (_, host, web, isAllowed) => {
  vi.stubGlobal('fetch', async (url: URL) => {
    const [status, headers] = web[url.href] ?? expect.fail('no such site')
    return new Response(null, { status, headers })
  })
  expect(await allowsFraming(host)).toBe(isAllowed)
})

test('hosts with private addresses get no request, even after a redirect', async () => {
  const asked: string[] = []
  vi.stubGlobal('fetch', async ({ href, hostname }: URL) => {
    asked.push(href)
    const location = { insecure: 'http://a.cn/', port: 'https://a.cn:6379/' }[hostname] ?? 'https://169.254.169.254/latest'
    return new Response(null, { status: 302, headers: { location } })
  })
  for (const host of ['inside', 'mapped', 'insecure', 'port', 'moves-inside']) expect(await allowsFraming(host)).toBe(false)
  expect(asked).toEqual(['https://insecure/', 'https://port/', 'https://moves-inside/'])
})
