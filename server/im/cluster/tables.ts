import { sql } from 'kysely'
import { createTable, ownId, type Schema } from '#server/core/tables.ts'

/** What servers that share a database need there. Functions never change: a new version gets a new name, since older servers may still run. */
export async function createForSeveral(db: Schema): Promise<void> {
  await createTable(db, 'messageReaders', { id: ownId, readers: 'text', at: 'number' })
  for (const step of steps) await sql.raw(step).execute(db)
}

/**
 * The last number given, then the write that begins next, then the oldest that is still running. In this order:
 * whoever has one of the numbers began before `next`. The end of a snapshot would lie before writes that are
 * running already, and its beginning would wait for other databases. Who looks after the database by hand holds up nobody.
 *
 * The sequence must be asked, not read like a table: while somebody takes a number, up to 32 more stand there than were
 * given, and what is stored under them later would be passed by. It takes the place of a function that read it so.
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
  // Room beside each row: a new unread count stays on its page, and touches no index.
  'alter table conversations set (fillfactor = 50)',

  // The first number is 1: the last one given is always known.
  'create sequence numbers minvalue 0 start 0',
  `select nextval('numbers')`,
  // A write is known to be running before it has a number: otherwise \`numbers_given\` would not see it.
  `create function next_number() returns bigint language sql as
    $$ select case when pg_current_xact_id() is not null then nextval('numbers') end $$`,

  /*
   * All that a message changes, in one go. Nothing happens, and nothing is answered, unless the chat stands in the
   * lists of all who take part.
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
