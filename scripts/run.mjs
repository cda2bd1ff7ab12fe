import { spawnSync } from 'node:child_process'

/** Runs a step in the foreground; the first that fails ends everything. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}
