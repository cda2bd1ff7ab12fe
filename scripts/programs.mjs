import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run } from './run.mjs'

const browsers = ['chromium', 'chromium-browser', 'google-chrome']

/** One on the machine, else Debian's. */
export const findChromium = () => findBrowser('chromium', browsers)

/** For journeys, Debian has one that draws no windows: it takes a quarter less of the processor. In CI no other will do. */
export const findHeadless = () => findBrowser('chromium-headless-shell', process.env.CI ? [] : browsers)

function findBrowser(ofDebian, others) {
  const found = () => [process.env.CHROMIUM, ...[ofDebian, ...others].map(which)].find(path => path && existsSync(path))
  if (!found()) installFromDebian(ofDebian, 'fonts-noto-cjk', 'fonts-noto-color-emoji')
  const path = found()
  if (!path) throw new Error('Chromium is missing: name it in CHROMIUM')
  return path
}

/** The folder with the programs of PostgreSQL, the newest if there are several; Debian keeps them off the path. */
export function findPostgres() {
  const debian = '/usr/lib/postgresql'
  const versions = existsSync(debian) ? readdirSync(debian).sort((a, b) => Number(b) - Number(a)) : []
  return [...versions.map(version => join(debian, version, 'bin')), ...path()].find(folder => existsSync(join(folder, 'initdb')))
}

export function installPostgres() {
  if (!findPostgres()) installFromDebian('postgresql')
}

function installFromDebian(...packages) {
  console.log(`Installing from Debian: ${packages.join(', ')} …`)
  const sudo = process.getuid?.() === 0 ? [] : ['sudo']
  for (const step of [
    ['apt-get', 'update', '-q'],
    ['apt-get', 'install', '-y', '-q', ...packages],
  ]) {
    const [command, ...args] = [...sudo, ...step]
    run(command, args, { DEBIAN_FRONTEND: 'noninteractive' })
  }
}

const path = () => (process.env.PATH ?? '').split(delimiter)
const which = name =>
  path()
    .map(folder => join(folder, name))
    .find(existsSync)
