import { buildClient, buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'
import { findChromium, stepsToInstall } from './programs.mjs'
import { run } from './run.mjs'

installPackages()
for (const step of stepsToInstall({ chromium: true })) run(...step)
const CHROMIUM = findChromium()
buildClient()
buildServer()
run('node_modules/.bin/tsx', ['bench/server.ts'])
run('node_modules/.bin/tsx', ['bench/crowds.ts'])
run('node_modules/.bin/tsx', ['bench/pages.ts'])
run('node_modules/.bin/tsx', ['bench/search.ts'])
run('node_modules/.bin/tsx', ['bench/client.ts'], { CHROMIUM })
run('node_modules/.bin/tsx', ['bench/scrolling.ts'], { CHROMIUM })
run('node_modules/.bin/tsx', ['bench/calls.ts'], { CHROMIUM })
run('node_modules/.bin/tsx', ['bench/mall.ts'])
