import { afterEach, expect, test, vi } from 'vitest'
import { allowsFraming } from './framing.ts'

/** Simulated DNS. All other hosts have a public address. */
const addresses: Record<string, string> = { inside: '10.0.0.5', mapped: '::ffff:127.0.0.1', '169.254.169.254': '169.254.169.254' }
vi.mock('node:dns/promises', () => ({ lookup: async (host: string) => [{ address: addresses[host] ?? '93.184.215.14' }] }))
afterEach(() => vi.unstubAllGlobals())

type Answer = [status: number, headers?: Record<string, string>]

test.each<[string, string, Record<string, Answer>, boolean]>([
  ['a website without rules for frames', 'news.cn', { 'https://news.cn/': [200] }, true],
  [
    'a website that allows all frames',
    'a.cn',
    { 'https://a.cn/': [200, { 'content-security-policy': "default-src 'self'; frame-ancestors *" }] },
    true,
  ],
  ['a website that allows only its own frames', 'a.cn', { 'https://a.cn/': [200, { 'content-security-policy': "frame-ancestors 'self'" }] }, false],
  ['a website that forbids frames', 'a.cn', { 'https://a.cn/': [200, { 'X-Frame-Options': 'DENY' }] }, false],
  [
    'a website that redirects to another address',
    'a.cn',
    { 'https://a.cn/': [301, { location: 'https://www.a.cn/' }], 'https://www.a.cn/': [200] },
    true,
  ],
  ['a website that refuses the request', 'a.cn', { 'https://a.cn/': [403] }, false],
  ['a website that does not respond', 'a.cn', {}, false],
])('the app knows whether it may show %s in a frame', async (_, host, web, isAllowed) => {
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
