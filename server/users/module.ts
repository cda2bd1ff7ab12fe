import type { Module } from '#server/core/module.ts'
import { userTables } from './tables.ts'

export const users: Module = { migrations: userTables }
