import { type RawBuilder, sql } from 'kysely'
import type { FileAttachment } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { createUser, type NewUser, type UserRow } from '#server/people/users.ts'
import { storeDrawing } from '#server/samples/drawings.ts'
import type { Server } from '#server/server.ts'

const manyPosts = 100_000
const likesEach = 10
const people = 10_000
const firstPhone = 13_300_000_000
const families = [...'陈李王张刘杨黄赵周吴徐孙马朱胡林郭何高罗']
const drawings = ['balloons', 'beach', 'buns', 'cat', 'city', 'fields', 'lake', 'latte', 'noodles', 'peaks', 'tea', 'tent']

export const storePictures = ({ app }: Server): Promise<FileAttachment[]> => Promise.all(drawings.map(name => storeDrawing(app, '', 'circle', name)))

type Expression = RawBuilder<unknown>

/** An SQL table with the numbers from 1 to `count`. One statement can insert many rows from it. */
export const numbers = (count: number): Expression =>
  sql`(with recursive numbers(number) as (select 1 union all select number + 1 from numbers where number < ${sql.lit(count)}) select cast(number as bigint) as number from numbers) as numbers`

/** The account id of a generated person. The lowest numbers are the friends of `Circle.reader`. */
export const personId = (number: Expression): Expression => sql`cast(100000000 + ${number} as text)`

interface Circle {
  reader: NewUser
  /** Number of friends. Each has written one post, long ago, which the server has to find among many newer ones by strangers. */
  friends: number
  pictures: readonly FileAttachment[]
}

/** Fills the community feed with 100,000 posts, and creates a reader with many friends who rarely post. */
export async function fillCircle(tx: Tx, { reader, friends, pictures }: Circle): Promise<UserRow> {
  const me = await createUser(tx, reader)
  const run = (statement: Expression) => statement.execute(tx)
  const [my, now] = [sql.lit(me.id), sql.lit(tx.now)]
  const number = sql.raw('number')
  await run(sql`insert into users (id, phone, "passwordHash", name, "createdAt", "updatedAt")
    select ${personId(number)}, cast(${sql.lit(firstPhone)} + number as text), '', ${oneOf(families)} || number, ${now}, ${now} from ${numbers(people)}`)
  for (const sides of [sql`${my}, ${personId(number)}`, sql`${personId(number)}, ${my}`]) {
    await run(sql`insert into friends ("accountId", "friendId", alias, extension, "createdAt", "updatedAt")
      select ${sides}, '', '', ${now}, ${now} from ${numbers(friends)}`)
  }
  const author = sql`case when number <= ${sql.lit(friends)} then number else ${sql.lit(friends + 1)} + number * 7 % ${sql.lit(people - friends)} end`
  const media = pictures.map((_, first) => {
    const urls = [0, 1, 2].map(more => pictures[(first + more) % pictures.length]?.url)
    return JSON.stringify(urls.map((url, sortNo) => ({ id: String(sortNo), mediaType: 'IMAGE', url, durationSec: 0, sortNo })))
  })
  await run(sql`insert into posts ("authorId", content, media, "topicId", visibility, "commentPerm", "forbidDownload", "forbidShare", mentions, "likeCount", "createdAt")
    select ${personId(author)}, '第' || number || '条：下班以后去江边走走，风很大，灯都亮了。', ${oneOf(media)},
      case when number % 10 = 0 then 'photo' end, 'SQUARE', 'ALL', 0, 0, '[]', ${sql.lit(likesEach)}, ${now} - (${sql.lit(manyPosts)} - number) * 60000
    from ${numbers(manyPosts)} order by number`)
  await run(sql`insert into "postAuthors" ("accountId", "newestPost") select "authorId", max(id) from posts group by "authorId"`)
  await run(sql`insert into "postMarks" ("postId", "accountId", kind)
    select posts.id, ${personId(sql`1 + (posts.id * 31 + number * 97) % ${sql.lit(people)}`)}, 'like' from posts, ${numbers(likesEach)}`)
  return me
}

/** Gives each row one of the values, in turn. */
export const oneOf = (values: readonly string[]): Expression =>
  sql`case number % ${sql.lit(values.length)} ${sql.join(
    values.map((value, index) => sql`when ${sql.lit(index)} then ${sql.lit(value)}`),
    sql` `,
  )} end`
