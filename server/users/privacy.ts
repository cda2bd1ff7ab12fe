import { sql } from 'kysely'
import { z } from 'zod'
import { defaultPrivacy, type PrivacyChoices } from '#common/accounts.ts'
import { ImCode } from '#common/im/codes.ts'
import { parseLooseBool, readJsonRecord } from '#common/lenient.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { addColumns, createTable, type Migrations, type Schema } from '#server/core/tables.ts'
import type { NewMessage } from '#server/im/messages.ts'
import { findBenefit, hasVip } from '#server/people/standing.ts'
import { changeExtension } from './profile.ts'

interface PrivacyRow {
  accountId: string
  /** `PrivacyChoices` as JSON. Choices that were added later are missing. */
  choices: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    privacy: PrivacyRow
  }
}

export const privacyTables: Migrations = {
  privacy: db =>
    createTable(
      db,
      'privacy',
      {
        accountId: 'text',
        accountSearchEnabled: 'number',
        phoneSearchEnabled: 'number',
        qrAddFriendEnabled: 'number',
        circleAddFriendEnabled: 'number',
        filterAd: 'number',
        forbidSaveAlbum: 'number',
        forbidAddFriend: 'number',
        rejectFriendBroadcast: 'number',
        forbidAvCall: 'number',
        addFriendMode: 'number',
      },
      { key: ['accountId'] },
    ),
  'privacy as JSON': async db => {
    await addColumns(db, 'privacy', { choices: { default: '{}' } })
    if (db.kind === 'postgres') return syncColumns(db)
    await sql`update privacy set choices = json_object(${sql.raw(columns.map(name => `'${name}', "${name}"`).join())})`.execute(db)
    for (const name of columns) await db.schema.alterTable('privacy').dropColumn(name).execute()
  },
}

/** Earlier versions stored each choice in a column of its own. */
const columns = [
  ...['accountSearchEnabled', 'phoneSearchEnabled', 'qrAddFriendEnabled', 'circleAddFriendEnabled', 'filterAd'],
  ...['forbidSaveAlbum', 'forbidAddFriend', 'rejectFriendBroadcast', 'forbidAvCall', 'addFriendMode'],
]

/** During an update, older servers still use the columns. A trigger copies changes from these to `choices`, and back. */
async function syncColumns(db: Schema): Promise<void> {
  await sql`create function same_privacy() returns trigger language plpgsql as $$
    begin
      if new.choices = coalesce(old.choices, '{}') then
        new.choices := new.choices::jsonb || jsonb_build_object(${sql.raw(columns.map(name => `'${name}', new."${name}"`).join())});
      else
        new := jsonb_populate_record(new, new.choices::jsonb);
      end if;
      return new;
    end $$`.execute(db)
  await sql`create trigger same_privacy before insert or update on privacy for each row execute function same_privacy()`.execute(db)
  await sql`update privacy set choices = choices`.execute(db)
}

const Flag = z.unknown().transform(value => (parseLooseBool(value) ? 1 : 0))
export const Privacy = z
  .object(Object.fromEntries(Object.keys(defaultPrivacy).map(name => [name, Flag])) as Record<keyof PrivacyChoices, typeof Flag>)
  .partial()

export async function privacyOf(db: Reader, accountId: string): Promise<PrivacyChoices> {
  const row = await db.selectFrom('privacy').select('choices').where('accountId', '=', accountId).executeTakeFirst()
  return { ...defaultPrivacy, ...readJsonRecord(row?.choices) }
}

export async function changePrivacy(tx: Tx, accountId: string, wanted: Partial<PrivacyChoices>): Promise<void> {
  const before = await privacyOf(tx, accountId)
  const after = { ...before, ...wanted }
  // Only VIPs can change `filterAd`. From others, a change is ignored and not refused, because apps may send all choices at once.
  if (!(await hasVip(tx, accountId, tx.now))) after.filterAd = before.filterAd
  const choices = JSON.stringify(after)
  await tx
    .insertInto('privacy')
    .values({ accountId, choices })
    .onConflict(conflict => conflict.column('accountId').doUpdateSet({ choices }))
    .execute()
  tx.afterCommit(() => tx.devices.sendLive(accountId, 'onSettingsChanged', {}))
  const { circleAddFriendEnabled } = after
  if (circleAddFriendEnabled === before.circleAddFriendEnabled) return
  await changeExtension(tx, accountId, { circleAddFriendEnabled, circleAddFriend: circleAddFriendEnabled === 1 })
}

/** Only VIPs can send a message to many people at once, and only to people who accept that. */
export async function requireGroupSendAllowed(tx: Tx, { senderId, receiverId }: NewMessage): Promise<void> {
  if (!(await findBenefit(tx, senderId, 'broadcasts', tx.now))) {
    refuse(['开通VIP会员即可使用群发助手功能', 'With VIP you can send a message to many people at once'], ImCode.forbidden)
  }
  const { rejectFriendBroadcast } = await privacyOf(tx, receiverId)
  if (rejectFriendBroadcast) refuse(['对方不接收群发消息', 'They accept no messages that go to many people at once'], ImCode.forbidden)
}
