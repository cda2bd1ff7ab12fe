import pg from 'pg'
import type { Surroundings } from './core/database.ts'
import { Bus } from './core/postgres/bus.ts'
import { PostgresDatabase } from './core/postgres/database.ts'
import { DevicesElsewhere } from './core/postgres/devices-elsewhere.ts'
import { displaceSignedOut } from './core/sessions.ts'
import { SetupProblem } from './core/setup-problem.ts'
import { Follower } from './im/several/follower.ts'
import type { Storage } from './server.ts'

/** What a server needs that shares its database with others. Loaded by those alone. */
export async function openShared(url: string, surroundings: Omit<Surroundings, 'outlet'>): Promise<Storage> {
  await (await connectTo(url)).end()
  const { devices, log } = surroundings
  const others = new Bus(url, log)
  const outlet = new Follower(url, devices, others, log)
  const db = new PostgresDatabase(url, { ...surroundings, outlet })
  const elsewhere = new DevicesElsewhere(devices, others)
  return {
    db,
    outlet,
    others,
    async start() {
      await outlet.start()
      await others.connect(() => {
        elsewhere.startAnew()
        outlet.ring()
        displaceSignedOut(db.read, devices).catch(error => log.warn({ err: error }, 'could not compare the sessions'))
      })
    },
    async close() {
      elsewhere.close()
      await outlet.close()
      await others.close()
      await db.close()
    },
  }
}

export async function connectTo(url: string): Promise<pg.Client> {
  try {
    const client = new pg.Client({ connectionString: url, connectionTimeoutMillis: 10_000 })
    await client.connect()
    return client
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    throw new SetupProblem(`The PostgreSQL in DATABASE_URL cannot be used: ${message || code}`)
  }
}
