import { buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'
import { stepsToInstall } from './programs.mjs'
import { run } from './run.mjs'

installPackages()
for (const step of stepsToInstall({ postgres: true })) run(...step)
buildServer()
run('node_modules/.bin/tsx', ['e2e/storm.ts', ...process.argv.slice(2)])
