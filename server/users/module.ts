import type { Module } from '#server/core/module.ts'
import { userOperations } from './operations.ts'
import { privacyTables, requireGroupSendAllowed } from './privacy.ts'
import { userRoutes } from './routes.ts'

export const users: Module = {
  migrations: privacyTables,
  personal: ['privacy.accountId'],
  start: ({ events }) => events.on('messageSending', (tx, { message, broadcast }) => (broadcast ? requireGroupSendAllowed(tx, message) : undefined)),
  routes: userRoutes,
  operations: userOperations,
}
