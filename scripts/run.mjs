import { spawn, spawnSync } from 'node:child_process'
import { text } from 'node:stream/consumers'

/** Runs a step in the foreground; the first that fails ends everything. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

/** The same for steps that do not need each other, side by side: each is heard when it has ended. */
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

/** For a server that shares its database: with less room for what is new it would lose a fifth of its speed. */
export const optionsOfSeveral = ['--max-semi-space-size=64']
