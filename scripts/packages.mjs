import { existsSync, statSync } from 'node:fs'
import { run } from './run.mjs'

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const done = 'node_modules/.package-lock.json'
  if (existsSync(done) && statSync(done).mtimeMs >= statSync('package-lock.json').mtimeMs) return
  console.log('Installing packages …')
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
}
