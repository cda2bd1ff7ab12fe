import pg from 'pg'
import { expect } from 'vitest'

/** Waits until every server on this database has queried once more for new events. */
export async function waitForNextPolls(databaseUrl: string | undefined): Promise<void> {
  const client = new pg.Client(databaseUrl)
  await client.connect()
  const { rows } = await client.query('select now()::text as now')
  const notYetPolled = `select 1 from pg_stat_activity
    where datname = current_database() and query like 'select * from numbers_given()%' and (query_start <= $1 or state <> 'idle')`
  await expect.poll(async () => (await client.query(notYetPolled, [rows[0]?.now])).rowCount).toBe(0)
  await client.end()
}
