import type { Module } from '#server/core/module.ts'
import { expireJoinActions } from './join-actions.ts'
import { leaveAllTeams } from './leaving.ts'
import { teamOperations } from './operations.ts'
import { teamRoutes } from './routes.ts'
import { teamTables } from './tables.ts'

export const teams: Module = {
  migrations: teamTables,
  routes: teamRoutes,
  operations: teamOperations,
  start(app) {
    app.events.on('accountCancelled', (tx, { accountId }) => leaveAllTeams(tx, accountId))
    app.jobs.every(600_000, 'expire requests to join teams', () => app.db.write(expireJoinActions))
  },
}
