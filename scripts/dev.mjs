import { spawn } from 'node:child_process'
import { installPackages } from './packages.mjs'

installPackages()
const port = Number(process.env.PORT ?? 3000)
const env = { PUBLIC_URL: `http://localhost:${port + 1}`, ...process.env, PORT: String(port) }
const parts = [
  ['node_modules/.bin/tsx', ['watch', '--clear-screen=false', 'server/main.ts']],
  ['node_modules/.bin/vite', ['--port', String(port + 1)]],
].map(([command, args]) => spawn(command, args, { stdio: 'inherit', env }))
for (const part of parts) part.once('exit', () => parts.forEach(other => void other.kill()))
