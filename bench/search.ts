import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pino } from 'pino'
import type { MessageSearch } from '#common/im/operations.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { OperationCall } from '#server/core/operations.ts'
import { p2pChat } from '#server/im/chats.ts'
import { storeMessage } from '#server/im/messages.ts'
import { searchMessages } from '#server/im/search.ts'
import { SearchIndex } from '#server/im/search-index.ts'
import { createUser } from '#server/people/users.ts'
import { createServer, type Server } from '#server/server.ts'
import { Postgres } from '../e2e/postgres.ts'
import { findPostgres } from '../scripts/programs.mjs'
import { prose } from './long-time-user.ts'

const messages = 1_000_000
const atOnce = 1000
const targetTime = 100

const anyText = () => {
  const start = Math.floor(Math.random() * (prose.length - 40))
  return prose.slice(start, start + 4 + Math.floor(Math.random() * 36))
}

/** Creates a chat with a million messages. One word occurs only in the first message. */
async function fillChat({ app }: Server): Promise<{ me: string; peer: string }> {
  const [me, peer] = await app.db.write(async tx => {
    const me = await createUser(tx, { phone: '13700000000', passwordHash: '', name: '我' })
    const peer = await createUser(tx, { phone: '13600000000', passwordHash: '', name: '聊得最多的人' })
    await storeMessage(tx, { conversationType: P2P, messageType: MessageType.text, senderId: me.id, receiverId: peer.id, text: '去爬山吗' })
    return [me.id, peer.id]
  })
  const chat = p2pChat(me, peer).key
  const first = { chat, senderId: me, receiverId: peer, type: MessageType.text, rest: '{}', asLast: 1, errorCode: null, revokedBy: null } as const
  for (let done = 0; done < messages; done += atOnce) {
    const rows = Array.from({ length: atOnce }, (_, index) => {
      const number = done + index + 1
      return { ...first, id: 1000 + number, createTime: app.db.now() + number * 20_000, clientId: String(number), text: anyText() }
    })
    await app.db.write(tx => tx.insertInto('messages').values(rows).execute())
  }
  const index = new SearchIndex(app.db)
  while (await index.extend());
  return { me, peer }
}

async function measure(where: string, databaseUrl?: string): Promise<void> {
  const dataDir = mkdtempSync(join(tmpdir(), 'tovrel-search-'))
  const server = await createServer({ port: 0, dataDir, databaseUrl }, undefined, pino({ level: 'silent' }))
  const { me, peer } = await fillChat(server)
  const searches: [string, Partial<MessageSearch>][] = [
    ['said once, long ago', { text: '爬山' }],
    ['never said', { text: '蝴蝶' }],
    ['said every day', { text: '信息' }],
    ['a single character', { text: '爬' }],
    ['pictures', { types: [MessageType.image] }],
  ]
  for (const [what, search] of searches) {
    const times: number[] = []
    for (let tries = 0; tries < 9; tries++) {
      const began = performance.now()
      const args = { conversationId: `${me}|${P2P}|${peer}`, ...search }
      await searchMessages({ app: server.app, db: server.app.db, account: me, args } as OperationCall<'searchMessages'>)
      times.push(performance.now() - began)
    }
    const time = times.sort((a, b) => a - b)[4] ?? Number.NaN
    console.log(`${time < targetTime ? '✓' : '✗'} ${`search ${messages} messages${where}: ${what}`.padEnd(62)} ${time.toFixed(0)} ms`)
  }
  await server.close()
  rmSync(dataDir, { recursive: true })
}

await measure('')
if (findPostgres()) {
  const postgres = await Postgres.start()
  await measure(', PostgreSQL', postgres.url('postgres'))
  await postgres.end()
}
process.exit()
