import { pino } from 'pino'
import { createServer, type Server } from '#server/server.ts'
import type { Tovrel } from '../e2e/tovrel.ts'

/** Works on the data folder while the app is down. */
export async function offline<T>(tovrel: Tovrel, work: (server: Server) => Promise<T>): Promise<T> {
  const { dataDir, databaseUrl } = tovrel
  const server = await createServer({ port: 0, dataDir, databaseUrl }, undefined, pino({ level: 'silent' }))
  const result = await work(server)
  await server.close()
  return result
}
