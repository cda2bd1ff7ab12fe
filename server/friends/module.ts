import type { Module } from '#server/core/module.ts'
import { applicationTables, expireApplications, withdrawApplications } from './applications.ts'
import { writeFirstWords } from './first-words.ts'
import { friendOperations } from './operations.ts'
import { friendRoutes } from './routes.ts'

export const friends: Module = {
  migrations: applicationTables,
  routes: friendRoutes,
  operations: friendOperations,
  start(app) {
    app.events.on('friendshipMade', writeFirstWords)
    app.events.on('accountCancelled', (tx, { accountId }) => withdrawApplications(tx, accountId))
    app.jobs.every(600_000, 'expire friend requests', () => app.db.write(expireApplications))
  },
}
