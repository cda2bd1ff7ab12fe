import type { Language } from '#common/text.ts'
import type { Defaulted } from '#server/core/database.ts'
import { addColumns, createTable, type Migrations } from '#server/core/tables.ts'
import type { Subscription } from './browsers.ts'

export interface SubscriptionRow extends Subscription {
  /** When this session ends, the row is deleted. */
  sessionId: number
  language: Language
  /** Minutes that the device's clock is ahead of UTC: 480 in China. */
  utcOffset: number
  /** 1: the device rings for calls. */
  rings: 0 | 1
}
declare module '#server/core/database.ts' {
  interface Tables {
    pushSubscriptions: Defaulted<SubscriptionRow, 'rings'>
  }
}

export const pushTables: Migrations = {
  'push subscriptions': db =>
    createTable(
      db,
      'pushSubscriptions',
      { sessionId: { goesWith: 'sessions.id' }, endpoint: 'text', p256dh: 'text', auth: 'text', language: 'text', utcOffset: 'number' },
      { key: ['sessionId'], unique: { pushSubscriptionsByEndpoint: ['endpoint'] } },
    ),
  'phones that do not ring': db => addColumns(db, 'pushSubscriptions', { rings: { default: 1 } }),
}
