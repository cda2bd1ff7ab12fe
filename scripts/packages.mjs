import { existsSync, statSync } from 'node:fs'
import { run } from './run.mjs'

/** Fetches the packages when they are missing or older than the lock file. Some are not ready by then. */
export function fetchPackages() {
  const done = 'node_modules/.package-lock.json'
  if (existsSync(done) && statSync(done).mtimeMs >= statSync('package-lock.json').mtimeMs) return
  console.log('Installing packages …')
  run('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error'])
}

/**
 * Where the embedded database cannot be downloaded, it is compiled, which takes longer than anything else before the tests:
 * this can go on beside all that does not need it.
 */
export const stepsToFinish = () =>
  existsSync('node_modules/better-sqlite3/build/Release/better_sqlite3.node') ? [] : [['npm', ['rebuild', '--no-bin-links', '--loglevel=error']]]

export function installPackages() {
  fetchPackages()
  for (const step of stepsToFinish()) run(...step)
}
