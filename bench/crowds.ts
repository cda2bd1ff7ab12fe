import { fork } from 'node:child_process'
import { createECDH } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { TEAM } from '#common/im/records.ts'
import type { VoteDraft } from '#common/votes.ts'
import { Tovrel } from '../e2e/tovrel.ts'
import type { Start } from './bystander.ts'
import { addAccounts, addTeam, offline } from './offline.ts'
import { type Account, BenchDevice } from './writers.ts'

const targetTime = 20
const [bystanders, teamSize, friends] = [40, 200, 500]

/** Opens a connection for each request in advance. The returned function sends all requests at the same moment. */
async function prepareRequests(port: number, asks: readonly { account: Account; path: string; body: object }[]): Promise<() => Promise<string[]>> {
  const lines = asks.map(() => connect(port, '127.0.0.1'))
  await Promise.all(lines.map(line => once(line, 'connect')))
  return () => {
    for (const [index, { account, path, body }] of asks.entries()) {
      const json = JSON.stringify(body)
      const head = [
        `POST ${path} HTTP/1.1`,
        'host: tovrel',
        'connection: close',
        `authorization: Bearer ${account.token}`,
        'content-type: application/json',
        `content-length: ${Buffer.byteLength(json)}`,
      ]
      lines[index]?.write(`${head.join('\r\n')}\r\n\r\n${json}`)
    }
    return Promise.all(lines.map(readReply))
  }
}

async function readReply(line: Socket): Promise<string> {
  const answer = await text(line)
  if (!answer.includes('"code":0')) throw new Error(answer)
  return answer
}

/** Subscribes phones with a closed app to push notifications. This process acts as the push service. */
async function closePhones(tovrel: Tovrel, accounts: readonly Account[], service: string): Promise<void> {
  const owners = accounts.map(({ id }) => id)
  await offline(tovrel, ({ app }) =>
    app.db.write(async tx => {
      const sessions = await tx.selectFrom('sessions').select('id').where('accountId', 'in', owners).execute()
      const rows = sessions.map(({ id: sessionId }) => {
        const p256dh = createECDH('prime256v1').generateKeys('base64url')
        return { sessionId, endpoint: `${service}/${sessionId}`, p256dh, auth: 'A'.repeat(22), language: 'zh', utcOffset: 480 } as const
      })
      await tx.insertInto('pushSubscriptions').values(rows).execute()
    }),
  )
}

const tovrel = new Tovrel()
const accounts = await addAccounts(tovrel, bystanders + teamSize + friends)
const chatting = accounts.splice(0, bystanders)
const team = accounts.splice(0, teamSize)
const [owner, ...members] = team as [Account, ...Account[]]
const teamId = await addTeam(tovrel, team)
let onPush = () => {}
const pushService = createServer((request, response) => {
  request.resume().on('end', () => response.writeHead(201).end())
  onPush()
}).listen(0, '127.0.0.1')
await once(pushService, 'listening')
await closePhones(tovrel, members, `http://127.0.0.1:${(pushService.address() as AddressInfo).port}`)
await tovrel.start()

const bystander = fork(fileURLToPath(new URL('./bystander.ts', import.meta.url)))
const ask = async (what: Start | '') => {
  bystander.send(what)
  return (await once(bystander, 'message'))[0]
}
await ask({ port: tovrel.port, accounts: chatting })

/**
 * Measures the longest wait for a reply to a chat message, while the function from `prepare` runs. The first run only warms up
 * the server.
 */
async function measure(what: string, prepare: () => Promise<() => Promise<unknown>>): Promise<void> {
  let waited = 0
  for (let time = 0; time < 2; time++) {
    const happen = await prepare()
    await ask('')
    await happen()
    waited = await ask('')
  }
  console.log(`${waited < targetTime ? '✓' : '✗'} ${`longest wait for an answer while ${what}`.padEnd(75)} ${waited.toFixed(0)} ms`)
}

await measure(`${teamSize} vote at once`, async () => {
  const options = ['去爬山', '去江边']
  const draft: VoteDraft = { teamId, title: '周末', voteType: 1, maxChoices: 1, anonymous: false, expireTime: '2099-01-01 00:00:00', options }
  const start = await prepareRequests(tovrel.port, [{ account: owner, path: '/api/vote/create', body: { ...draft, title: String(Math.random()) } }])
  const [, id] = /"id":"(\d+)"/.exec((await start()).join()) ?? []
  // Waits until the members' phones have received the vote.
  await pause(3000)
  return prepareRequests(
    tovrel.port,
    members.map(account => ({ account, path: `/api/vote/${id}/cast`, body: { optionIds: ['1'] } })),
  )
})

const writer = await BenchDevice.connect(tovrel.port, owner)
await measure(`${teamSize} closed phones get a notice`, async () => () => {
  let told = 0
  const done = new Promise<void>(resolve => {
    onPush = () => ++told === members.length && resolve()
  })
  writer.send(teamId, TEAM)
  return done
})

async function reconnect(account: Account): Promise<BenchDevice> {
  const person = await BenchDevice.connect(tovrel.port, account)
  for (let at = 0; at < accounts.length; at += 100) {
    const accountIds = accounts.slice(at, at + 100).map(({ id }) => id)
    await person.request('subscribeUserStatus', { accountIds, duration: 604_800, immediateSync: true })
  }
  return person
}

let people: BenchDevice[] = []
await measure(`${friends} who watch each other come back`, async () => {
  for (const person of people) person.leave()
  await pause(3000)
  return async () => {
    people = await Promise.all(accounts.map(reconnect))
    // Waits until everybody has received the presence of all others.
    await pause(3000)
  }
})
bystander.kill()
await tovrel.end()
process.exit()
