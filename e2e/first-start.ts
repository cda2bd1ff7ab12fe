import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { Tovrel } from './tovrel.ts'

/** At its first start a server draws and hashes for its sample accounts: done once, and every journey has a copy of the folder. */
export default async function startOnce() {
  const tovrel = new Tovrel()
  await tovrel.start()
  await tovrel.kill()
  // A killed server leaves it, and nobody can copy it.
  rmSync(join(tovrel.dataDir, 'admin.sock'))
  process.env.STARTED_DATA = tovrel.dataDir
  return () => tovrel.end()
}
