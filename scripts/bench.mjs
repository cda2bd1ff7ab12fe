import { buildClient, buildServer } from './build.mjs'
import { findChromium, installPackages, run } from './install.mjs'

installPackages()
const CHROMIUM = findChromium()
buildClient()
buildServer()
run('node_modules/.bin/tsx', ['bench/server.ts'])
run('node_modules/.bin/tsx', ['bench/client.ts'], { CHROMIUM })
