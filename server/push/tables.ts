import type { Language } from '#common/text.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import type { Subscription } from './browsers.ts'

export interface SubscriptionRow extends Subscription {
  /** It ends with the session. */
  sessionId: number
  language: Language
  /** Minutes that the clocks there are ahead of UTC. */
  utcOffset: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    pushSubscriptions: SubscriptionRow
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
}
