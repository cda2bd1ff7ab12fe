import { spawnSync } from 'node:child_process'

/** Runs a step in the foreground; the first that fails ends everything. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

/** For a server that shares its database: with less room for what is new it would lose a fifth of its speed. */
export const optionsOfSeveral = ['--max-semi-space-size=64']
