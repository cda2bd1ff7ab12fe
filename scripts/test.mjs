import { buildClient, buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'
import { findChromium, installPostgres } from './programs.mjs'
import { run } from './run.mjs'

installPackages()
const CHROMIUM = findChromium()
// Elsewhere the tests take the PostgreSQL that is there, or do without.
if (process.env.CI) installPostgres()
run('node_modules/.bin/biome', ['ci', '--colors=off', '.'])
run('node_modules/.bin/tsc', ['-p', '.'])
run('node_modules/.bin/vitest', ['run'])
buildClient()
buildServer()
run('node_modules/.bin/playwright', ['test'], { CHROMIUM })
