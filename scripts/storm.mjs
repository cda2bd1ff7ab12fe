import { buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'
import { installPostgres } from './programs.mjs'
import { run } from './run.mjs'

installPackages()
installPostgres()
buildServer()
run('node_modules/.bin/tsx', ['e2e/storm.ts'])
