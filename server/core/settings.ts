import { resolve } from 'node:path'

export interface Settings {
  port: number
  dataDir: string
  /** The built app; none in tests and while developing. */
  clientDir?: string
}

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const port = Number(env.PORT ?? 3000)
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT is not a port: ${env.PORT}`)
  return { port, dataDir: resolve(env.DATA_DIR ?? 'data'), clientDir: resolve('dist/client') }
}
