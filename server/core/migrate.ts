import { sql } from 'kysely'
import type { Database, Reader } from './database.ts'
import type { Module } from './module.ts'
import { SetupProblem } from './setup-problem.ts'
import type { Schema } from './tables.ts'

/** Steps of earlier versions, whose work others do now. */
const replaced = ['event log', 'filesByOwner', 'marks on messages']

/** Brings a database of any earlier version up to this one: all steps, or none. */
export function migrate(db: Database, modules: readonly Module[]): Promise<void> {
  return db.write(async tx => {
    // Servers that start together.
    await tx.takeTurn('migrations')
    // A new index on a large table takes its time.
    if (tx.kind === 'postgres') await sql`set local statement_timeout = 0`.execute(tx)
    await runSteps(tx, modules, tx.now)
  })
}

/** As part of a write. */
export async function runSteps(db: Reader, modules: readonly Module[], now: number): Promise<void> {
  await sql`create table if not exists migrations (name text primary key, at bigint not null)`.execute(db)
  const done = new Set((await sql<{ name: string }>`select name from migrations`.execute(db)).rows.map(row => row.name))
  const steps = new Map(modules.flatMap(module => Object.entries(module.migrations ?? {})))
  for (const name of replaced) done.delete(name)
  if ([...done].some(name => !steps.has(name))) throw new SetupProblem('A newer version of Tovrel has used this database: update this one')
  for (const [name, step] of steps) {
    if (done.has(name)) continue
    await step(db as unknown as Schema)
    await sql`insert into migrations (name, at) values (${name}, ${now})`.execute(db)
  }
}
