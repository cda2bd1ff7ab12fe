import { pino } from 'pino'
import { friendsOf } from '#server/friends/friends.ts'
import { createUser } from '#server/people/users.ts'
import { createServer } from '#server/server.ts'

const { app } = await createServer({ port: 0, dataDir: '/tmp/ff' } as never, undefined, pino({ level: 'silent' }))
const me = await app.db.write(async tx => {
  let first = ''
  for (let n = 0; n < 2001; n++) {
    const { id } = await createUser(tx, { phone: String(13000000000 + n), passwordHash: '', name: `友${n}` })
    if (!first) first = id
    else await tx.insertInto('friends').values({ accountId: first, friendId: id, alias: '', extension: '', createdAt: 1, updatedAt: 1 }).execute()
  }
  return first
})
for (let k = 0; k < 30; k++) await friendsOf(app.db.read, me, 5)
const c = process.cpuUsage()
for (let k = 0; k < 100; k++) JSON.stringify(await friendsOf(app.db.read, me, 5))
console.log('cpu ms each', process.cpuUsage(c).user / 1e5)
process.exit()
