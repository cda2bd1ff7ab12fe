import { sql } from 'kysely'
import type { Tx } from '#server/core/database.ts'
import { createUser, type NewUser, type UserRow } from '#server/people/users.ts'

export const manyPosts = 100_000
const likesEach = 10
/** Half of them write nearly everything; the others, friends of the one who reads, have each said something once, long ago. */
const people = 10_000
const friends = people / 2
const firstPhone = 13_300_000_000

const numbers = (count: number) =>
  sql`(with recursive numbers(number) as (select 1 union all select number + 1 from numbers where number < ${sql.lit(count)}) select cast(number as bigint) as number from numbers) as numbers`
const phoneOf = (number: string) => sql`cast(${sql.lit(firstPhone)} + ${sql.raw(number)} as text)`

/** A circle that has been used for long, and somebody in it with many friends who say little. `media`: JSON, for the posts in turn. */
export async function fillCircle(tx: Tx, reader: NewUser, media: readonly string[]): Promise<UserRow> {
  const me = await createUser(tx, reader)
  const run = (statement: ReturnType<typeof sql>) => statement.execute(tx)
  const now = sql.lit(tx.now)
  await run(sql`insert into users (id, phone, "passwordHash", name, "createdAt", "updatedAt")
    select cast(100000000 + number as text), ${phoneOf('number')}, '', 'Tovrel友' || number, ${now}, ${now} from ${numbers(people)}`)
  await run(sql`insert into friends ("accountId", "friendId", alias, extension, "createdAt", "updatedAt")
    select ${sql.lit(me.id)}, id, '', '', ${now}, ${now} from users where phone > ${phoneOf(String(friends))} and phone <= ${phoneOf(String(people))}`)
  const author = sql`case when number <= ${sql.lit(friends)} then ${sql.lit(friends)} + number else 1 + number * 7 % ${sql.lit(friends)} end`
  await run(sql`insert into posts ("authorId", content, media, "topicId", visibility, "commentPerm", "forbidDownload", "forbidShare", mentions, "likeCount", "createdAt")
    select cast(100000000 + ${author} as text), '第' || number || '条：下班以后去江边走走，风很大，灯都亮了。',
      case number % ${sql.lit(media.length)} ${sql.join(
        media.map((some, index) => sql`when ${sql.lit(index)} then ${sql.lit(some)}`),
        sql` `,
      )} end, case when number % 10 = 0 then 'photo' end,
      'SQUARE', 'ALL', 0, 0, '[]', ${sql.lit(likesEach)}, ${now} - (${sql.lit(manyPosts)} - number) * 60000
    from ${numbers(manyPosts)} order by number`)
  await run(sql`insert into "postAuthors" ("accountId", "newestPost") select "authorId", max(id) from posts group by "authorId"`)
  await run(sql`insert into "postMarks" ("postId", "accountId", kind)
    select posts.id, cast(100000001 + (posts.id * 31 + number * 97) % ${sql.lit(people)} as text), 'like' from posts, ${numbers(likesEach)}`)
  return me
}
