import { sql } from 'kysely'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import { mentionsIn } from '#common/im/mentions.ts'
import { type SentMessage, TEAM } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'

/** A team message that mentions an account. Used to find the first unread mention without reading all unread messages. */
interface MentionRow {
  chat: string
  /** The mentioned account, or `ALL_MEMBERS`. */
  accountId: string
  /** Time of the message. */
  createTime: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    mentions: MentionRow
  }
}

const key = ['chat', 'accountId', 'createTime']
export const mentionTables: Migrations = {
  mentions: db => createTable(db, 'mentions', { chat: 'text', accountId: 'text', createTime: 'number' }, { key, clustered: true }),
}

export async function storeMentions(tx: Tx, chat: string, message: SentMessage, members: readonly string[]): Promise<void> {
  const { createTime } = message
  const mentioned = mentionsIn(message).filter(accountId => accountId === ALL_MEMBERS || members.includes(accountId))
  if (mentioned.length === 0) return
  await tx
    .insertInto('mentions')
    .values(mentioned.map(accountId => ({ chat, accountId, createTime })))
    .execute()
}

/**
 * Selects the time of the first unread message that mentions the account of a row in `conversations`. The `cross join` makes
 * the database start with the mentions, which are few, instead of all unread messages.
 */
export const mentionedAt = sql<number | null>`case when conversations.unread > 0 and conversations.type = ${sql.lit(TEAM)} then (
  select min(naming."createTime") from mentions cross join messages as naming
  where mentions.chat = conversations.chat and mentions."accountId" in (conversations."accountId", ${sql.lit(ALL_MEMBERS)})
    and mentions."createTime" > conversations."readTime" and naming.chat = mentions.chat and naming."createTime" = mentions."createTime"
    and naming."revokedBy" is null and naming."senderId" <> conversations."accountId") end`
