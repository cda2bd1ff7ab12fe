import { type RawBuilder, type SqlBool, sql } from 'kysely'
import { createTable, type Migrations } from '#server/core/tables.ts'

/** The account has deleted the message for itself. */
interface HiddenMessageRow {
  accountId: string
  messageId: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    hiddenMessages: HiddenMessageRow
  }
}

export const hiddenMessageTables: Migrations = {
  'hidden messages': db =>
    createTable(db, 'hiddenMessages', { accountId: 'text', messageId: 'number' }, { key: ['messageId', 'accountId'], clustered: true }),
}

/** Of a row in `conversations`: its account still takes part in the chat. */
export const takesPart = sql<SqlBool>`(conversations."type" = 1 or exists (
  select 1 from "teamMembers" as member where member."teamId" = conversations."target" and member."accountId" = conversations."accountId"))`

/**
 * Of a row in `messages` beside one in `conversations`: the account sees the message. It has not cleared or
 * deleted it, was in the team when it was sent, and the content filter did not keep it from others.
 */
const isSeenSince = (after: RawBuilder<number>) => sql<SqlBool>`messages.chat = conversations.chat
  and messages."createTime" > ${after}
  and (messages."errorCode" is null or messages."senderId" = conversations."accountId")
  and not exists (select 1 from "hiddenMessages" as hidden where hidden."messageId" = messages.id and hidden."accountId" = conversations."accountId")
  and (conversations."type" = 1 or exists (
    select 1 from "teamMembers" as member where member."teamId" = conversations."target"
      and member."accountId" = conversations."accountId" and member."joinedAt" <= messages."createTime"))`
export const isSeen = isSeenSince(sql`conversations."clearedUpTo"`)

/**
 * The same, and later than a time. Two conditions would do as well, but then the database may look for the messages
 * by the other one: it reads the chat from its beginning.
 */
export const isSeenAfter = (time: number) =>
  isSeenSince(sql`case when conversations."clearedUpTo" > ${time} then conversations."clearedUpTo" else ${time} end`)
