import { spawn } from 'node:child_process'
import { buildClient, buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'
import { optionsOfSeveral } from './run.mjs'

installPackages()
buildClient()
buildServer()
if (process.env.DATABASE_URL) {
  const server = spawn(process.execPath, [...optionsOfSeveral, 'dist/server/main.js'], { stdio: 'inherit' })
  server.once('exit', code => process.exit(code ?? 1))
  process.on('SIGTERM', () => server.kill())
  // The terminal sends SIGINT to both processes. This one waits for the server to end.
  process.on('SIGINT', () => {})
} else await import('../dist/server/main.js')
