import { pino } from 'pino'
import { openSession } from '#server/core/sessions.ts'
import { makeFriends } from '#server/friends/friends.ts'
import { createUser } from '#server/people/users.ts'
import { createServer, type Server } from '#server/server.ts'
import { newPair } from '#server/spirit/pairs.ts'
import { createTeam } from '#server/teams/create-team.ts'
import type { Tovrel } from '../e2e/tovrel.ts'
import type { Account } from './writers.ts'

/** Runs `work` on the data of a server that is not running. */
export async function offline<T>(tovrel: Tovrel, work: (server: Server) => Promise<T>): Promise<T> {
  const { dataDir, databaseUrl } = tovrel
  const server = await createServer({ port: 0, dataDir, databaseUrl }, undefined, pino({ level: 'silent' }))
  const result = await work(server)
  await server.close()
  return result
}

/**
 * Creates signed-in accounts for a server that is not running yet. They are pairs of friends with a virtual pet, so that each
 * measurement includes the work for the pets.
 */
export function addAccounts(tovrel: Tovrel, count: number): Promise<Account[]> {
  return offline(tovrel, server =>
    server.app.db.write(async tx => {
      const accounts: Account[] = []
      for (let number = 0; number < count; number++) {
        const { id } = await createUser(tx, { phone: String(13000000000 + number), passwordHash: '', name: `友${number}` })
        const { token, imToken } = await openSession(tx, { accountId: id, deviceId: `device of ${id}`, deviceKind: 'web' })
        const friend = accounts[number - 1]
        if (friend && number % 2) {
          await makeFriends(tx, friend.id, id)
          await tx
            .insertInto('spiritPairs')
            .values({ ...newPair(friend.id, id, 0), exp: 0 })
            .execute()
        }
        accounts.push({ id, token, imToken })
      }
      return accounts
    }),
  )
}

export function addTeam(tovrel: Tovrel, members: readonly Account[]): Promise<string> {
  const [owner = '', ...others] = members.map(({ id }) => id)
  return offline(tovrel, server => server.app.db.write(tx => createTeam(tx, owner, '大群', others)))
}
