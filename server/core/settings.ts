import { resolve } from 'node:path'

export interface Settings {
  port: number
  dataDir: string
  /** The built app; none in tests and while developing. */
  clientDir?: string
  /** A PostgreSQL that several servers share; without one, the data folder has a database of its own. */
  databaseUrl?: string
}

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const port = Number(env.PORT ?? 3000)
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT is not a port: ${env.PORT}`)
  const databaseUrl = env.DATABASE_URL || undefined
  if (databaseUrl && !/^postgres(ql)?:\/\//.test(databaseUrl)) throw new Error('DATABASE_URL does not begin with postgres://')
  return { port, dataDir: resolve(env.DATA_DIR ?? 'data'), clientDir: resolve('dist/client'), databaseUrl }
}
