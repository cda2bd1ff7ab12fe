import { execSync, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const done = 'node_modules/.package-lock.json'
  if (existsSync(done) && statSync(done).mtimeMs >= statSync('package-lock.json').mtimeMs) return
  console.log('Installing packages …')
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
}

/** The browser for the journeys: one on the machine, else Debian's. */
export function findChromium() {
  const found = () => [process.env.CHROMIUM, ...['chromium', 'chromium-browser', 'google-chrome'].map(which)].find(path => path && existsSync(path))
  if (!found()) {
    console.log('No Chromium found: installing it from Debian …')
    const sudo = process.getuid?.() === 0 ? [] : ['sudo']
    for (const step of [
      ['apt-get', 'update', '-q'],
      ['apt-get', 'install', '-y', '-q', 'chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji'],
    ]) {
      const [command, ...args] = [...sudo, ...step]
      run(command, args, { DEBIAN_FRONTEND: 'noninteractive' })
    }
  }
  const path = found()
  if (!path) throw new Error('Chromium is missing: name it in CHROMIUM')
  return path
}

/** Runs a step in the foreground; the first that fails ends everything. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

function which(name) {
  try {
    return execSync(`command -v ${name}`, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
  } catch {
    return undefined
  }
}
