import type { Ranking, RankingPeriod } from '#common/levels.ts'
import type { Reader } from '#server/core/database.ts'
import { AccountStatus } from '#server/people/standing.ts'
import { findUsers, showUser } from '#server/people/users.ts'
import { growthOf } from './growth.ts'

const mostRanked = 100
const columns = { daily: 'earnedInDay', weekly: 'earnedInWeek', total: 'experience' } as const

/** Returns the first hundred accounts, and the rank of the requesting account. */
export async function rankingOf(db: Reader, accountId: string, period: RankingPeriod, now: number): Promise<Ranking> {
  const own = await growthOf(db, accountId, now)
  const column = columns[period]
  let rows = db.selectFrom('growth').where('status', '=', AccountStatus.normal).where(column, '>', 0)
  if (period === 'daily') rows = rows.where('day', '=', own.day)
  if (period === 'weekly') rows = rows.where('week', '=', own.week)
  const first = await rows
    .select(['accountId', `${column} as experience`])
    .orderBy(column, 'desc')
    .orderBy('earnedAt')
    .limit(mostRanked)
    .execute()
  const users = new Map(
    (
      await findUsers(
        db,
        first.map(row => row.accountId),
      )
    ).map(user => [user.id, user]),
  )

  const findRank = async () => {
    const place = first.findIndex(row => row.accountId === accountId)
    if (place >= 0 || own[column] <= 0) return place + 1
    const { before } = await rows
      .where(column, '>=', own[column])
      .where(({ eb, or }) => or([eb(column, '>', own[column]), eb('earnedAt', '<', own.earnedAt)]))
      .select(({ fn }) => fn.countAll<number>().as('before'))
      .executeTakeFirstOrThrow()
    return before + 1
  }
  return {
    list: first.flatMap(({ accountId, experience }, index) => {
      const user = users.get(accountId)
      return user ? [{ rank: index + 1, userExp: experience, user: showUser(user, { as: 'stranger', now }) }] : []
    }),
    myRank: (await findRank()) || undefined,
    myExp: own[column],
  }
}
