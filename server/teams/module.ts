import type { Module } from '#server/core/module.ts'
import { announcementTables } from './announcements.ts'
import { expireJoinActions, joinActionTables } from './join-actions.ts'
import { leaveAllTeams } from './leaving.ts'
import { teamOperations } from './operations.ts'
import { teamRoutes } from './routes.ts'

export const teams: Module = {
  migrations: { ...joinActionTables, ...announcementTables },
  personal: ['clearedTeamJoinActions.accountId'],
  routes: teamRoutes,
  operations: teamOperations,
  start(app) {
    app.events.on('accountCancelled', (tx, { accountId }) => leaveAllTeams(tx, accountId))
    app.jobs.every(600_000, 'expire requests to join teams', () => app.db.write(expireJoinActions))
  },
}
