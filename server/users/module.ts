import type { Module } from '#server/core/module.ts'
import { userOperations } from './operations.ts'
import { privacyTables } from './privacy.ts'
import { userRoutes } from './routes.ts'
import { userTables } from './tables.ts'

export const users: Module = { migrations: { ...userTables, ...privacyTables }, routes: userRoutes, operations: userOperations }
