import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { Postgres } from './postgres.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    /** Address of a PostgreSQL in which each test server makes a database of its own; without one, servers use the embedded database. */
    postgresUrl?: string
    /** Name of a database that this run makes there with all tables, and copies for each server. */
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
