import { spawn, spawnSync } from 'node:child_process'
import { text } from 'node:stream/consumers'

/** Runs a command and shows its output. If it fails, this process ends, too. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

/** Runs independent commands at the same time. The output of each appears when it has ended. */
export async function runTogether(steps) {
  const ended = steps.map(async ([command, args, env]) => {
    const step = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, ...env } })
    const status = new Promise((resolve, reject) => step.once('error', reject).once('close', resolve))
    const [said, complained] = await Promise.all([text(step.stdout), text(step.stderr)])
    process.stdout.write(said + complained)
    return status
  })
  if ((await Promise.all(ended)).some(status => status !== 0)) process.exit(1)
}

/** Node options for a server that shares its database. With V8's default space for new objects, it would be a fifth slower. */
export const optionsOfSeveral = ['--max-semi-space-size=64']
