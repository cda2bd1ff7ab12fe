import type { Module } from '#server/core/module.ts'
import { blockTables } from './blocks.ts'
import { friendOperations } from './operations.ts'
import { friendTables } from './tables.ts'

export const friends: Module = { migrations: { ...blockTables, ...friendTables }, operations: friendOperations }
