import { z } from 'zod'
import { defaultPrivacy, type PrivacyChoices } from '#common/accounts.ts'
import { ImCode } from '#common/im/codes.ts'
import { parseLooseBool } from '#common/lenient.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import type { NewMessage } from '#server/im/messages.ts'
import { hasVip } from '#server/people/standing.ts'
import { changeExtension } from './profile.ts'

interface PrivacyRow extends PrivacyChoices {
  accountId: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    privacy: PrivacyRow
  }
}

const names = Object.keys(defaultPrivacy) as (keyof PrivacyChoices)[]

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
}

const Flag = z.unknown().transform(value => (parseLooseBool(value) ? 1 : 0))
export const Privacy = z.object(Object.fromEntries(names.map(name => [name, Flag])) as Record<keyof PrivacyChoices, typeof Flag>).partial()

export async function privacyOf(db: Reader, accountId: string): Promise<PrivacyChoices> {
  const row = await db.selectFrom('privacy').select(names).where('accountId', '=', accountId).executeTakeFirst()
  return row ?? defaultPrivacy
}

export async function changePrivacy(tx: Tx, accountId: string, wanted: Partial<PrivacyChoices>): Promise<void> {
  const before = await privacyOf(tx, accountId)
  const choices = { ...before, ...wanted }
  // The app always sends all choices, so a change that takes a membership is left out and not refused.
  if (!(await hasVip(tx, accountId, tx.now))) choices.filterAd = before.filterAd
  await tx
    .insertInto('privacy')
    .values({ accountId, ...choices })
    .onConflict(conflict => conflict.column('accountId').doUpdateSet(choices))
    .execute()
  const { circleAddFriendEnabled } = choices
  if (circleAddFriendEnabled === before.circleAddFriendEnabled) return
  await changeExtension(tx, accountId, { circleAddFriendEnabled, circleAddFriend: circleAddFriendEnabled === 1 })
}

/** Sending one text to many is for VIP users, and reaches nobody who does not want that. */
export async function checkGroupSend(tx: Tx, { senderId, receiverId }: NewMessage): Promise<void> {
  if (!(await hasVip(tx, senderId, tx.now))) {
    refuse(['开通VIP会员即可使用群发助手功能', 'With VIP you can send a message to many people at once'], ImCode.forbidden)
  }
  const { rejectFriendBroadcast } = await privacyOf(tx, receiverId)
  if (rejectFriendBroadcast) refuse(['对方不接收群发消息', 'They accept no messages that go to many people at once'], ImCode.forbidden)
}
