import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newDataDir, startTestServer, type TestAccount, type TestServer } from './testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer(newDataDir(), undefined, { speech: { url: 'http://127.0.0.1:9', key: '', model: 'small' } })
})
afterAll(() => server.close())

/** New in each row: nobody has used up a share, and all may use everything. */
interface People {
  /** Has a program of their own. */
  mallory: TestAccount
  anna: TestAccount
  ben: TestAccount
}

const open = (address: string, init?: RequestInit) => fetch(new URL(address, server.address), init)

async function placeFor(scene: string, { token }: TestAccount): Promise<(query: string, content: BodyInit) => Promise<number>> {
  const { data } = await server.call<{ uploadUrl: string }>('GET', `/api/upload/oss/credential?scene=${scene}`, undefined, token)
  return async (query, body) => (await open(`${data?.uploadUrl}${query}`, { method: 'PUT', body })).status
}

/** What was tried with success, and what comes of it now. */
test.each<[string, (people: People) => Promise<unknown>, unknown]>([
  [
    'half a form with speech is refused',
    async ({ mallory }) => {
      const headers = { 'content-type': 'multipart/form-data; boundary=x', authorization: `Bearer ${mallory.token}` }
      const body = '--x\r\ncontent-disposition: form-data; name="file"; filename="a.webm"\r\n\r\nabc'
      return (await open('/api/upload/voice-to-text', { method: 'POST', headers, body })).json()
    },
    { code: 1000, message: '文件没有传完整，请重新上传' },
  ],
  [
    'a part of a file that comes twice is refused',
    async ({ mallory }) => {
      const put = await placeFor('message', mallory)
      return [await put('&part=the-same', 'a'), await put('&part=the-same', 'a')]
    },
    [200, 422],
  ],
  [
    'who hangs up the call of others changes nothing in it',
    async ({ mallory, anna, ben }) => {
      const [mallorys, annas] = [await mallory.connect(), await anna.connect()]
      const callId = randomUUID()
      const call = await annas.ask('callInvite', { callId, device: 'phone', callType: 1, accountIds: [ben.id] })
      await mallorys.ask('callHangup', { callId, device: 'phone' })
      return (await annas.ask('getCall'))?.version === call.version
    },
    true,
  ],
  [
    'a post is as long as the app allows, emojis included',
    async ({ mallory }) => {
      const rules = { visibility: 'SQUARE', commentPerm: 'ALL', forbidDownload: 0, forbidShare: 0 }
      const publish = (content: string) => mallory.post('/api/circle/posts', { content, mediaList: [], mentionAccounts: [], ...rules })
      return [await publish('👍'.repeat(250)), await publish(`a${'👍'.repeat(250)}`)].map(({ code }) => code)
    },
    [0, 1000],
  ],
])('%s', async (_, attack, outcome) => {
  const vip = { vipUntil: server.clock.now() + 24 * 3600_000 }
  const [mallory, anna, ben] = [await server.account(vip), await server.account(vip), await server.account(vip)]
  expect(await attack({ mallory, anna, ben })).toEqual(outcome)
})
