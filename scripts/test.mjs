import { buildClient, buildServer } from './build.mjs'
import { findChromium, installPackages, run } from './install.mjs'

installPackages()
const CHROMIUM = findChromium()
run('node_modules/.bin/biome', ['ci', '--colors=off', '.'])
run('node_modules/.bin/tsc', ['-p', '.'])
run('node_modules/.bin/vitest', ['run'])
buildClient()
buildServer()
run('node_modules/.bin/playwright', ['test'], { CHROMIUM })
