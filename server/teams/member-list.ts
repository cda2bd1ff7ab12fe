import { sql } from 'kysely'
import { z } from 'zod'
import type { ImArgs, ImData } from '#common/im/operations.ts'
import { MemberRole, type TeamMember } from '#common/im/records.ts'
import type { Reader } from '#server/core/database.ts'
import { findMember } from '#server/people/membership.ts'
import { showMember } from './records.ts'
import { requireMember, requireTeam } from './rights.ts'

/** Sorts the owner first, then managers, then all others. */
const rank = sql<number>`(case role when ${sql.lit(MemberRole.owner)} then 0 when ${sql.lit(MemberRole.manager)} then 1 else 2 end)`

/** The cursor of a page is the sort key of its last member. So nobody is skipped if members leave meanwhile. */
const cursorOf = (last: { rank: number; joinedAt: number; accountId: string }) => `${last.rank} ${last.joinedAt} ${last.accountId}`
/** A cursor, or "" for the first page. */
export const MemberToken = z.string().regex(/^(\d \d{1,15} \S{1,64})?$/)
function isAfter(token: string) {
  const [lastRank, joinedAt, accountId = ''] = token.split(' ')
  return sql<boolean>`(${rank}, "joinedAt", "accountId") > (${Number(lastRank)}, ${Number(joinedAt)}, ${accountId})`
}

/** Sorted by role, and then by the time of joining. */
export async function memberPage(db: Reader, account: string, args: ImArgs<'getTeamMemberList'>): Promise<ImData<'getTeamMemberList'>> {
  await requireMember(db, args.teamId, account)
  const rows = await db
    .selectFrom('teamMembers')
    .selectAll()
    .select(rank.as('rank'))
    .where('teamId', '=', args.teamId)
    .$if(args.roleQueryType !== 0, query => query.where('role', args.roleQueryType === 1 ? '!=' : '=', MemberRole.normal))
    .$if(args.onlyChatBanned === true, query => query.where('chatBanned', '=', 1))
    .$if(args.nextToken !== '', query => query.where(isAfter(args.nextToken)))
    .orderBy(rank)
    .orderBy('joinedAt')
    .orderBy('accountId')
    .limit(args.limit + 1)
    .execute()
  const page = rows.slice(0, args.limit)
  const last = page.at(-1)
  return {
    finished: rows.length <= args.limit,
    nextToken: last ? cursorOf(last) : '',
    memberList: page.map(row => showMember(row)),
  }
}

/** Accounts outside the team see only its owner. */
export async function membersById(db: Reader, account: string, teamId: string, accountIds: readonly string[]): Promise<TeamMember[]> {
  const { ownerId } = await requireTeam(db, teamId)
  const isMember = await findMember(db, teamId, account)
  const ids = isMember ? accountIds : accountIds.filter(id => id === ownerId)
  if (ids.length === 0) return []
  const rows = await db.selectFrom('teamMembers').selectAll().where('teamId', '=', teamId).where('accountId', 'in', ids).execute()
  return rows.map(row => showMember(row))
}
