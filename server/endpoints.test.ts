import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { z } from 'zod'
import { minute } from '#common/durations.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import { P2P, TEAM } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { ReplyCode } from '#common/reply.ts'
import { hashCost } from './auth/secrets.ts'
import { sms } from './auth/sms.ts'
import type { Tx } from './core/database.ts'
import { openSession } from './core/sessions.ts'
import type { MessageRow } from './im/message-rows.ts'
import { modules } from './modules.ts'
import { addSampleAccounts } from './samples/accounts.ts'
import { startTestServer, TestAccount, type TestDevice, type TestServer } from './testing.ts'

type Schema = z.ZodType & z.core.$ZodTypes

/** An HTTP call, or an operation of the chat socket. */
interface Endpoint {
  name: string
  schema: Schema | undefined
}

/** All calls and operations that the modules declare. New ones are tested without a change here. */
const endpoints: Endpoint[] = []
const declare = (name: string, schema: Schema | undefined) => void endpoints.push({ name, schema })
for (const { routes, operations } of modules) {
  routes?.({ on: declare, free: declare, open: declare } as never)
  operations?.(declare as never)
}
/** All endpoints except the one that deletes the visitor's account, which would end the test. */
const harmlessEndpoints = endpoints.filter(({ name }) => name !== 'POST /api/user/cancel')

let server: TestServer
/** The sample accounts: three friends with some days of chats. */
const people = ['210000001', '210000002', '210000003'] as const
let team: string
let messages: MessageRow[]
beforeAll(async () => {
  hashCost.N = 16
  server = await startTestServer()
  await addSampleAccounts({ ...server.app, settings: { ...server.app.settings, databaseUrl: undefined } })
  const { read } = server.app.db
  team = (await read.selectFrom('teams').select('id').executeTakeFirstOrThrow()).id
  messages = await read.selectFrom('messages').selectAll().execute()
})
afterAll(() => server.close())
beforeEach(() => void vi.spyOn(sms, 'send').mockResolvedValue())
afterEach(() => vi.restoreAllMocks())

interface Visitor {
  account: TestAccount
  device: TestDevice
}

async function signIn(accountId: string): Promise<Visitor> {
  const session = { accountId, deviceId: randomUUID(), deviceKind: 'desktop' } as const
  const { token, imToken } = await server.app.db.write(tx => openSession(tx, session))
  const account = new TestAccount(server, accountId, token, imToken)
  return { account, device: await account.connect() }
}

/** Creates an account that meets the requirements of all features: a verified name, VIP, and the app's currency. */
async function createNewcomer(): Promise<Visitor> {
  const { id } = await server.account({ phone: null, realName: '马洛里', vipUntil: server.clock.now() + 1e11 })
  await server.admin(`pevo ${id} 100000 欢迎`)
  return signIn(id)
}

/** Returns the value for a parameter with this name. */
type ParameterValues = (name: string) => unknown

async function callEndpoint(
  { account, device }: Visitor,
  { name }: Endpoint,
  valueFor: ParameterValues,
  input: unknown,
): Promise<{ code: number; data?: unknown }> {
  const [method = '', path] = name.split(' ')
  if (!path) return device.request(name as never, input)
  const url = path.replace(/:(\w+)/g, (_, id) => encodeURIComponent(String(valueFor(id))))
  const query = new URLSearchParams(Object.entries(readRecord(input)).flatMap(([key, value]) => (value === undefined ? [] : [[key, String(value)]])))
  const response = await server.server.http.inject({
    method: method as 'GET',
    headers: { authorization: `Bearer ${account.token}`, 'content-type': 'application/json' },
    ...(method === 'GET' ? { url: `${url}?${query}` } : { url, payload: JSON.stringify(input) ?? '{}' }),
  })
  return { code: response.statusCode, ...response.json() }
}

const exampleValues = [1, '你好', 'Abc123', '13800000001', '2030-01-01 00:00:00', '110101199003070011', randomUUID()]

/** Creates input that the schema accepts. `isWhole`: with all optional fields. */
function createInput(schema: Schema | undefined, valueFor: ParameterValues, isWhole = false, name = ''): unknown {
  if (!schema) return undefined
  const { def } = schema._zod
  const inner = (part: unknown, its = name) => createInput(part as Schema, valueFor, isWhole, its)
  switch (def.type) {
    case 'object':
      return Object.fromEntries(Object.entries(def.shape).map(([key, part]) => [key, inner(part, key)]))
    case 'array': {
      const one = inner(def.element)
      return schema.safeParse([one]).success ? [one] : [one, `${one}2`]
    }
    case 'optional':
    case 'default':
      return isWhole ? inner(def.innerType) : undefined
    case 'pipe':
      return inner(def.in)
    case 'union':
      return inner(def.options.at(-1))
    case 'enum':
      return Object.values(def.entries)[0]
    case 'literal':
      return def.values[0]
    case 'boolean':
      return true
    default:
      return [valueFor(name), ...exampleValues].find(one => schema.safeParse(one).success)
  }
}

/** Highest row id that the tests request. In most tables, the sample accounts have fewer rows. */
const highestRowId = 20

/** Returns parameters that refer to data of the friends: their team, a message, and the row with the id `number`. */
function parametersFor(visitor: string, number: number): ParameterValues {
  const { id, clientId, senderId, receiverId, createTime, chat } = messages.at(number - highestRowId) as MessageRow
  const named: Record<string, unknown> = {
    messageServerId: String(id),
    messageClientId: clientId,
    senderId,
    receiverId,
    createTime,
    conversationType: Number(chat[0]),
    conversationId: conversationIdOf(visitor, TEAM, team),
    teamId: team,
    target_id: team,
  }
  return name => named[name] ?? (/account|peer|target/i.test(name) ? people[2] : String(number))
}

/** Calls that need no session. */
const openCalls = [
  'GET /api/pay/config',
  'POST /api/auth/sms/send',
  'POST /api/auth/login/password',
  'POST /api/auth/login/sms',
  'POST /api/auth/register',
  'POST /api/auth/password/check-code',
  'POST /api/auth/password/reset',
  'POST /api/auth/qr/create',
  'POST /api/auth/qr/poll',
  'GET /api/upload/oss/credential',
  'POST /api/upload/oss/:scene',
  'GET /api/common/sensitive-words',
  'GET /api/common/nickname-keywords',
  'GET /api/common/config',
  'GET /api/common/app/check-update',
  'GET /api/common/agreement/:kind',
  'GET /api/common/contact-config',
  'POST /api/client-log/report',
  'GET /api/stickers/packs',
  'GET /api/stickers/packs/:packId',
  'POST /api/auth/appeal/check-code',
  'POST /api/auth/appeal/submit',
  'GET /api/common/customer-services',
  'GET /api/common/faqs',
  'GET /api/common/help-items',
  'GET /api/common/help-articles/:articleId',
]

const nobody = { account: { token: '' } } as Visitor

test('only the listed calls work without a session', async () => {
  const calls = endpoints.filter(({ name }) => name.includes('/'))
  const codes = await Promise.all(calls.map(async endpoint => (await callEndpoint(nobody, endpoint, String, {})).code))
  expect(calls.flatMap(({ name }, index) => (codes[index] === ReplyCode.signInFirst ? [] : name))).toEqual(openCalls)
})

test('a caller without a session can check at most 100 phone numbers an hour', async () => {
  let phones = 13700000000
  /** Finds the calls that reveal whether a phone number is registered, because their replies differ. */
  const findTellingCalls = async () => {
    const telling: string[] = []
    for (const endpoint of endpoints.filter(({ name }) => openCalls.includes(name))) {
      const ask = async (phone: string) => {
        const valueFor = (name: string) => (/phone|account/.test(name) ? phone : /Url$/.test(name) ? '/files/appeal/202603/card.jpg' : undefined)
        return JSON.stringify(await callEndpoint(nobody, endpoint, valueFor, createInput(endpoint.schema, valueFor)))
      }
      const [free, taken, alsoFree] = [String(++phones), String(++phones), String(++phones)]
      await server.account({ phone: taken })
      const answer = await ask(free)
      if (answer === (await ask(alsoFree)) && answer !== (await ask(taken))) telling.push(endpoint.name)
    }
    return telling
  }
  expect(await findTellingCalls()).toEqual(['POST /api/auth/sms/send', 'POST /api/auth/register'])

  const newcomer = { phone: String(++phones), password: 'Abc123', nickname: '马洛里' }
  const sendCode = (phone: string) => server.call('POST', '/api/auth/sms/send', { phone, type: 'register' })
  await sendCode(newcomer.phone)
  const verifyCode = vi.mocked(sms.send).mock.lastCall?.[2]
  for (let asked = 0; asked < 100; asked++) await sendCode('13800000001')
  expect(await findTellingCalls()).toEqual([])
  expect(await server.call('POST', '/api/auth/register', { ...newcomer, verifyCode })).toMatchObject({ code: 0 })
})

/** Returns all database rows about the friends and their team, except those that also contain the visitor's id. */
async function rowsWithout(visitor: string): Promise<string[]> {
  const { read } = server.app.db
  const rowsIn = async (table: string) => (await read.run(`select * from "${table}"`, [])).map(row => `${table} ${JSON.stringify(row)}`)
  const rows = await Promise.all((await read.introspection.getTables()).map(({ name }) => rowsIn(name)))
  return rows
    .flat()
    .filter(row => [...people, team].some(id => row.includes(id)) && !row.includes(visitor))
    .sort()
}

test('an account that was blocked and removed from a team can read and change nothing there', async () => {
  const mallory = await createNewcomer()
  const { id } = mallory.account
  const [lins = mallory, ...friends] = await Promise.all(people.map(signIn))
  await lins.device.ask('inviteMember', { teamId: team, accountIds: [id], postscript: '' })
  await lins.device.ask('kickMember', { teamId: team, accountIds: [id] })
  await lins.device.ask('updateTeamInfo', { teamId: team, joinMode: 2 })
  for (const { account } of [lins, ...friends]) await account.post('/api/friend/block', { friendAccountId: id })

  const before = await rowsWithout(id)
  const learned = new Set<string>()
  for (const endpoint of harmlessEndpoints) {
    server.clock.advance(3600_000)
    for (let number = 1; number <= highestRowId; number++) {
      const valueFor = parametersFor(id, number)
      const { data = '' } = await callEndpoint(mallory, endpoint, valueFor, createInput(endpoint.schema, valueFor, number % 2 === 0))
      // Mallory's requests never contain the ids of these two friends, so a response with one of them has revealed it.
      if (people.slice(0, 2).some(friend => JSON.stringify(data).includes(friend))) learned.add(endpoint.name)
    }
  }
  // The rankings and the owners of teams are public.
  expect([...learned]).toEqual([...['daily', 'weekly', 'total'].map(ranking => `GET /api/level/rank/${ranking}`), 'getTeamInfo'])
  expect(await rowsWithout(id)).toEqual(before)
})

test('every call that reveals whether an account exists counts against the limit for guesses', async () => {
  const mallory = await createNewcomer()
  const { id } = mallory.account
  const anna = await server.account({ phone: null })
  const annasTeam = await server.team(anna, { joinMode: 1 })
  const guessed: string[] = []
  for (const endpoint of harmlessEndpoints) {
    for (const [type, there, isMeant] of [
      [P2P, anna.id, /account|peer|target|receiver|sender/i],
      [TEAM, annasTeam, /team|target/i],
    ] as const) {
      server.clock.advance(3600_000)
      const ask = async (target: string) => {
        const named: Record<string, unknown> = { conversationId: conversationIdOf(id, type, target), conversationType: type }
        const valueFor = (name: string) => named[name] ?? (isMeant.test(name) ? target : anna.id)
        const { code, data } = await callEndpoint(mallory, endpoint, valueFor, createInput(endpoint.schema, valueFor))
        return JSON.stringify([code, data]).replace(/\d+/g, '')
      }
      const [nobody, somebody, nobodyElse] = [await ask('999999998'), await ask(there), await ask('999999999')]
      const isFree = server.app.limits.mayTake(`misses of ${id}`, 1, minute)
      if (isFree && nobody === nobodyElse && nobody !== somebody) guessed.push(endpoint.name)
    }
  }
  // This call has a lower limit instead: 100 requests an hour.
  expect(guessed).toEqual(['POST /api/friend/add'])
})

/** Returns variants of a valid input, each with `by` in place of one value. `whole` is the same input with all optional fields. */
function* invalidVariants(good: unknown, whole: unknown, by: unknown): Generator<unknown> {
  yield by
  if (typeof whole !== 'object') return
  for (const [key, value] of Object.entries(whole ?? {})) {
    for (const other of invalidVariants(Object(good)[key], value, by)) yield Array.isArray(whole) ? [other] : { ...readRecord(good), [key]: other }
  }
}

/** Rolls back all writes, but returns their results. So calls that leave the team or delete the account can be tried, too. */
function rollBackWrites(): void {
  const { db } = server.app
  const rolledBack = new Error('undone')
  const tryOut = async (write: (work: (tx: Tx) => Promise<never>) => Promise<never>, work: (tx: Tx) => Promise<unknown>) => {
    let answer: unknown
    const fail = async (tx: Tx) => {
      answer = await work(tx)
      throw rolledBack
    }
    await write(fail).catch(error => error === rolledBack || Promise.reject(error))
    return answer as never
  }
  const [write, writeBatched] = [db.write.bind(db), db.writeBatched.bind(db)]
  vi.spyOn(db, 'write').mockImplementation(work => tryOut(write, work))
  vi.spyOn(db, 'writeBatched').mockImplementation((turn, work) => tryOut(fail => writeBatched(turn, fail), work))
}

test.each([
  ['a number below zero', -1],
  ['the greatest number', Number.MAX_SAFE_INTEGER],
  ['a number beyond all limits', '9'.repeat(400)],
  ['a character that databases refuse', '\0\ufffe'],
  ['the name of a built-in property', '__proto__'],
  ['a text that could act as a command', `../' or "1"=1; --<b>%`],
  ['a long text', '🙂'.repeat(3000)],
  ['an object', { $ne: 1, length: 1e9 }],
  ['a long list', Array(3000).fill('1')],
])('%s in any place of a request causes no server error', async (_, bad) => {
  const lin = await signIn(people[0])
  rollBackWrites()
  const { mock } = vi.spyOn(server.app.log, 'error')
  for (const endpoint of endpoints) {
    server.clock.advance(10 * minute)
    const valueFor = parametersFor(people[0], 1)
    const [good, whole] = [false, true].map(isWhole => createInput(endpoint.schema, valueFor, isWhole))
    for (const input of invalidVariants(good, whole, bad)) await callEndpoint(lin, endpoint, valueFor, input)
    if (endpoint.name.includes(':')) await callEndpoint(lin, endpoint, () => bad, good)
    expect(mock.calls, endpoint.name).toEqual([])
  }
})
