import type { Module } from '#server/core/module.ts'
import { blockTables } from './blocks.ts'

export const friends: Module = { migrations: { ...blockTables } }
