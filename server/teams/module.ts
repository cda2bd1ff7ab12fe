import type { Module } from '#server/core/module.ts'
import { teamTables } from './tables.ts'

export const teams: Module = { migrations: teamTables }
