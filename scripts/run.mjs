import { spawn, spawnSync } from 'node:child_process'

/** Runs a command and shows its output. If it fails, this process ends, too. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Runs independent commands at the same time, and returns whether all have succeeded. Each shows its output when it has ended, so
 * that outputs do not mix. Only the last running command shows its output immediately.
 */
export async function runTogether(steps) {
  const running = new Set()
  const show = output => {
    for (const data of output.splice(0)) process.stdout.write(data)
  }
  const ended = steps.map(([command, args, env]) => {
    const step = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, ...env } })
    const output = []
    running.add(output)
    for (const stream of [step.stdout, step.stderr])
      stream.on('data', data => {
        output.push(data)
        if (running.size === 1) show(output)
      })
    return new Promise((resolve, reject) => {
      step.once('error', reject).once('close', status => {
        running.delete(output)
        show(output)
        if (running.size === 1) running.forEach(show)
        resolve(status)
      })
    })
  })
  return (await Promise.all(ended)).every(status => status === 0)
}

/** Node options for a server that shares its database. With V8's default space for new objects, it would be a fifth slower. */
export const optionsOfSeveral = ['--max-semi-space-size=64']
