import { type SqlBool, sql } from 'kysely'

/** Of a row in `conversations`: its account still takes part in the chat. */
export const takesPart = sql<SqlBool>`(conversations."type" = 1 or exists (
  select 1 from "teamMembers" as member where member."teamId" = conversations."target" and member."accountId" = conversations."accountId"))`

/**
 * Of a row in `messages` beside one in `conversations`: the account sees the message. It has not cleared or
 * deleted it, was in the team when it was sent, and the content filter did not keep it from others.
 */
export const isSeen = sql<SqlBool>`messages.chat = conversations.chat
  and messages."createTime" > conversations."clearedUpTo"
  and (messages."errorCode" is null or messages."senderId" = conversations."accountId")
  and not exists (select 1 from "hiddenMessages" as hidden where hidden."messageId" = messages.id and hidden."accountId" = conversations."accountId")
  and (conversations."type" = 1 or exists (
    select 1 from "teamMembers" as member where member."teamId" = conversations."target"
      and member."accountId" = conversations."accountId" and member."joinedAt" <= messages."createTime"))`
