import type { FastifyInstance } from 'fastify'
import type { Kysely } from 'kysely'
import type { Operations } from '#server/im/operations.ts'
import type { App } from './app.ts'
import type { Routes } from './routes.ts'

/** One capability of the server. All are listed in `modules.ts`. */
export interface Module {
  /** By name, in the order in which they were written; a name that has run on some database never changes. */
  migrations?: Record<string, (db: Kysely<unknown>) => Promise<void>>
  /** Listeners of other modules' events, and jobs. */
  start?(app: App): void
  routes?(route: Routes): void
  /** For what is no JSON: files that come and go as streams. */
  http?(http: FastifyInstance, app: App): void
  /** What the module answers over the chat socket. */
  operations?(on: Operations): void
}
