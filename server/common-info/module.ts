import type { Module } from '#server/core/module.ts'
import { commonInfoRoutes } from './routes.ts'

export const commonInfo: Module = { routes: commonInfoRoutes }
