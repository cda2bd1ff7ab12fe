import { readSettings } from './core/settings.ts'
import { giveUp } from './core/setup-problem.ts'
import { moveToPostgres } from './move.ts'

async function run(): Promise<void> {
  const settings = readSettings(process.env)
  const rows = await moveToPostgres(settings)
  console.log(`${rows} rows are in PostgreSQL now. The uploads and the secret stay in ${settings.sharedDir}: that is the SHARED_DIR of all servers.`)
}

run().catch(giveUp)
