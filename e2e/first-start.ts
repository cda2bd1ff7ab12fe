import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { Tovrel } from './tovrel.ts'

/**
 * Starts a server once, so that each browser test can copy its data folder. A first start takes long, because it creates
 * sample accounts.
 */
export default async function prepareStartedData() {
  const tovrel = new Tovrel()
  await tovrel.start()
  await tovrel.kill()
  // A killed server leaves this socket behind, which cannot be copied.
  rmSync(join(tovrel.dataDir, 'admin.sock'))
  process.env.STARTED_DATA = tovrel.dataDir
  return () => tovrel.end()
}
