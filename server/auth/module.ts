import type { Module } from '#server/core/module.ts'
import { carryOutCancellations } from './cancellation.ts'
import { forgetExpiredSessions } from './end-sessions.ts'
import { authRoutes } from './routes.ts'
import { smsCodeTables } from './sms-codes.ts'

const hour = 3600_000

export const auth: Module = {
  migrations: smsCodeTables,
  start(app) {
    app.jobs.every(hour, 'forget expired sessions', () => app.db.write(forgetExpiredSessions))
    app.jobs.every(hour, 'carry out cancellations', () => app.db.write(tx => carryOutCancellations(app, tx)))
  },
  routes: authRoutes,
}
