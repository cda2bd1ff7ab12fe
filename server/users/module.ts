import type { Module } from '#server/core/module.ts'
import { userOperations } from './operations.ts'
import { privacyTables } from './privacy.ts'
import { userRoutes } from './routes.ts'

export const users: Module = { migrations: privacyTables, routes: userRoutes, operations: userOperations }
