import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { Postgres } from './postgres.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    /** URL of a PostgreSQL in which each test server creates its own database. Without it, servers use the embedded database. */
    postgresUrl?: string
    /** Name of a database with all tables. This run creates it once, and copies it for each server. */
    postgresTemplate: string
  }
}

export default async function setup(project: TestProject) {
  project.provide('postgresTemplate', randomUUID())
  const given = process.env.TEST_DATABASE_URL
  if (given) return project.provide('postgresUrl', given)
  const postgres = await Postgres.start()
  project.provide('postgresUrl', postgres.url('postgres'))
  return () => postgres.end()
}
