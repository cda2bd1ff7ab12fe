import type { DndConfig } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import type { Reader } from '#server/core/database.ts'
import type { OperationCall } from '#server/core/operations.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'

interface DndRow {
  accountId: string
  /** JSON of a `DndConfig`. */
  config: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    dndConfigs: DndRow
  }
}

export const dndTables: Migrations = {
  'do not disturb': db => createTable(db, 'dndConfigs', { accountId: 'text', config: 'text' }, { key: ['accountId'] }),
}

const defaults: DndConfig = { showDetail: true, dndOn: false, fromH: 0, fromM: 0, toH: 23, toM: 59 }

/** Returns the notification settings of the account, with defaults for what it has not set. */
export async function dndConfigOf(db: Reader, accountId: string): Promise<DndConfig> {
  const row = await db.selectFrom('dndConfigs').select('config').where('accountId', '=', accountId).executeTakeFirst()
  return { ...defaults, ...readJsonRecord(row?.config) }
}

export function setDndConfig({ db, account, args }: OperationCall<'setDndConfig'>): Promise<void> {
  return db.write(async tx => {
    const config = JSON.stringify({ ...(await dndConfigOf(tx, account)), ...args })
    await tx
      .insertInto('dndConfigs')
      .values({ accountId: account, config })
      .onConflict(conflict => conflict.column('accountId').doUpdateSet({ config }))
      .execute()
    tx.afterCommit(() => tx.devices.sendLive(account, 'onSettingsChanged', {}))
  })
}
