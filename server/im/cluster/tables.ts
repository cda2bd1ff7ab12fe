import { sql } from 'kysely'
import { createTable, ownId, type Schema } from '#server/core/tables.ts'

/**
 * Creates the tables and functions that only servers with a shared database need. A function never changes: a new version gets
 * a new name, since older servers may still run during an update.
 */
export async function createClusterTables(db: Schema): Promise<void> {
  await createTable(db, 'messageReaders', { id: ownId, readers: 'text', at: 'number' })
  for (const step of steps) await sql.raw(step).execute(db)
}

/**
 * Creates a function that shows which sequence numbers are final: all up to `last`, as soon as every transaction with an id
 * below `next` has ended. `running` is the oldest open one of Tovrel's servers, so an open one in `psql` delays no events.
 *
 * `next` must be above the ids of all transactions that got these numbers. So it is read after `last`, and corrected by `age`,
 * because the end of a snapshot can be lower. `last` is not read from the sequence's own table, which is up to 32 numbers ahead.
 */
export async function createNumbersGiven(db: Schema): Promise<void> {
  await sql`create or replace function numbers_given(out last bigint, out next bigint, out running bigint) language plpgsql as $$
    declare seen xid8 := pg_snapshot_xmax(pg_current_snapshot());
    begin
      last := pg_sequence_last_value('numbers');
      next := seen::text::bigint + age(seen::xid);
      running := next - greatest(0, (select max(age(backend_xid)) from pg_stat_get_activity(null)
        where backend_xid is not null and application_name = 'tovrel' and datid = (select oid from pg_database where datname = current_database())));
    end $$`.execute(db)
}

const steps = [
  // Leaves room in each page, so that a new unread count needs no change to an index.
  'alter table conversations set (fillfactor = 50)',

  // Takes number 0 now, because `pg_sequence_last_value` is null before the first number.
  'create sequence numbers minvalue 0 start 0',
  `select nextval('numbers')`,
  // Assigns a transaction id before the number. Without an id, `numbers_given` would not see the transaction.
  `create function next_number() returns bigint language sql as
    $$ select case when pg_current_xact_id() is not null then nextval('numbers') end $$`,

  /*
   * Stores a message and updates the unread counts, in one query. If a member's list of conversations lacks the chat,
   * the function changes nothing and returns no row.
   */
  `create function store_message(in_chat text, in_type bigint, sender text, receiver text, client text, kind bigint, content text,
      others text, last bigint, now bigint, added bigint, accounts bigint, lookers text)
    returns table (id bigint, "createTime" bigint, readers text) language plpgsql rows 1 as $$
    declare newest bigint; told bigint;
    begin
      if (select count(*) from conversations where chat = in_chat and listed = 1 and (in_type = 1 or exists (
        select from "teamMembers" as member where member."teamId" = receiver and member."accountId" = conversations."accountId"))) < accounts
      then return; end if;
      select max(messages."createTime") into newest from messages where chat = in_chat;
      "createTime" := case when newest >= now then newest + 1 else now end;
      with counted as (
        update conversations set
          unread = case when "accountId" = sender then unread when lookers <> '[]' and lookers::jsonb ? "accountId" then 0 else unread + added end,
          "readTime" = case when lookers <> '[]' and lookers::jsonb ? "accountId" then "createTime" else "readTime" end
        where chat = in_chat and listed = 1 and (in_type = 1 or exists (
          select from "teamMembers" as member where member."teamId" = receiver and member."accountId" = conversations."accountId"))
        returning "accountId", unread)
      select json_agg(counted)::text, count(*) into readers, told from counted;
      if told < accounts then raise serialization_failure; end if;
      id := next_number();
      insert into messages (id, chat, "createTime", "senderId", "receiverId", "clientId", type, text, rest, "asLast")
        values (id, in_chat, "createTime", sender, receiver, client, kind, content, others, last);
      insert into "messageReaders" (id, readers, at) values (id, readers, now);
      return next;
    end $$`,
]
