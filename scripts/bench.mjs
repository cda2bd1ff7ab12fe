import { existsSync } from 'node:fs'
import { buildServer } from './build.mjs'
import { installPackages, run } from './install.mjs'

installPackages()
buildServer()
for (const part of ['bench/server.ts', 'bench/client.ts'].filter(existsSync)) run('node_modules/.bin/tsx', [part])
