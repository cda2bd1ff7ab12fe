import type { TestProject } from 'vitest/node'
import { Postgres } from './postgres.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    /** Address of a PostgreSQL in which each test server makes a database of its own; without one, servers use the embedded database. */
    postgresUrl?: string
  }
}

export default async function setup(project: TestProject) {
  const given = process.env.TEST_DATABASE_URL
  if (given) return project.provide('postgresUrl', given)
  const postgres = await Postgres.start()
  project.provide('postgresUrl', postgres.url('postgres'))
  return () => postgres.end()
}
