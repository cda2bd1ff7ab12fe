import { createHmac } from 'node:crypto'
import { sql } from 'kysely'
import { formatChinaTime } from '#common/china-time.ts'
import { ImCode } from '#common/im/codes.ts'
import type { ListPage } from '#common/pages.ts'
import { type Ballot, type Vote, type VoteMark, VoteStatus, voteAnnouncements } from '#common/votes.ts'
import type { App } from '#server/core/app.ts'
import type { Defaulted, Reader, Tx } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'
import { refuse } from '#server/core/refusal.ts'
import { autoId, createTable, type Migrations } from '#server/core/tables.ts'
import { changeOfficialText, writeOfficialText } from '#server/im/official-texts.ts'
import { requireMayWrite } from '#server/im/sending.ts'
import { findMember, refuseBanned } from '#server/people/membership.ts'
import { requireMember } from '#server/teams/rights.ts'

interface VoteRow extends Pick<Vote, 'teamId' | 'title' | 'voteType' | 'maxChoices' | 'status' | 'version' | 'totalVoters'> {
  id: number
  creatorId: string
  anonymous: 0 | 1
  /** Texts of the options, as JSON. The id of an option is its position in this list, from 1. */
  options: string
  endsAt: number
  /** The message that announced the vote. */
  messageId: string
}

interface BallotRow {
  voteId: number
  /** The account id. In an anonymous vote, a keyed hash of it: the table must not reveal who chose what. */
  voter: string
  /** Ids of the chosen options, as JSON. */
  optionIds: string
  /** 0 in an anonymous vote, because the order of the ballots could reveal who cast them. */
  castAt: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    votes: Defaulted<VoteRow, 'id' | 'status' | 'version' | 'totalVoters' | 'messageId'>
    ballots: BallotRow
  }
}

export const voteTables: Migrations = {
  votes: async db => {
    await createTable(
      db,
      'votes',
      {
        id: autoId,
        teamId: 'text',
        title: 'text',
        creatorId: 'text',
        voteType: 'number',
        maxChoices: 'number',
        anonymous: 'number',
        options: 'text',
        status: { default: 1 },
        version: { default: 1 },
        totalVoters: { default: 0 },
        endsAt: 'number',
        messageId: { default: '' },
      },
      { indexes: { votesByTeam: ['teamId', 'status'], votesByEnd: ['status', 'endsAt'] } },
    )
    await createTable(
      db,
      'ballots',
      { voteId: { goesWith: 'votes.id' }, voter: 'text', optionIds: 'text', castAt: 'number' },
      { key: ['voteId', 'voter'], clustered: true },
    )
  },
}

interface NewVote extends Pick<Vote, 'teamId' | 'title' | 'voteType' | 'maxChoices' | 'anonymous'> {
  options: string[]
  endsAt: number
}

/** The requesting account. `app` has the secret with which its id is hashed in anonymous votes. */
interface Voter {
  app: Pick<App, 'secret'>
  account: string
}

const voterOf = ({ app, account }: Voter, { id, anonymous }: VoteRow): string =>
  anonymous ? createHmac('sha256', app.secret).update(`ballot ${id} ${account}`).digest('base64url') : account

export async function votesOf(db: Reader, asking: Voter, teamId: string, now: number, query: PageQuery): Promise<ListPage<Vote>> {
  await requireMember(db, teamId, asking.account)
  const open = db.selectFrom('votes').selectAll().where('teamId', '=', teamId).where('status', '=', VoteStatus.open).where('endsAt', '>', now)
  return pageOf(open, query, rows => Promise.all(rows.map(async row => show(db, asking, await withCounts(db, row)))))
}

export async function readVote(db: Reader, asking: Voter, id: number): Promise<Vote> {
  return show(db, asking, await withCounts(db, await requireVote(db, asking.account, id)))
}

export async function ballotsOf(db: Reader, account: string, id: number, query: PageQuery): Promise<ListPage<Ballot>> {
  const { teamId, anonymous } = await requireVote(db, account, id)
  if (anonymous) return { list: [] }
  const cast = db
    .selectFrom('ballots')
    .leftJoin('users', 'users.id', 'ballots.voter')
    .leftJoin('teamMembers', join => join.onRef('accountId', '=', 'ballots.voter').on('teamId', '=', teamId))
    .select(['voter', 'optionIds', 'castAt', 'name', 'nick', sql<number>`cast(voter as bigint)`.as('id')])
    .where('voteId', '=', id)
  return pageOf(
    db.selectFrom(cast.as('cast')).selectAll(),
    query,
    rows =>
      rows.map(({ voter, optionIds, name, nick }) => ({ accId: voter, nickname: nick || name || '', optionIds: JSON.parse(optionIds) as string[] })),
    { by: 'castAt' },
  )
}

export async function createVote(tx: Tx, asking: Voter, { anonymous, options, ...vote }: NewVote): Promise<Vote> {
  await requireMayWrite(tx, vote.teamId, asking.account)
  const stored = await tx
    .insertInto('votes')
    .values({ ...vote, creatorId: asking.account, anonymous: anonymous ? 1 : 0, options: JSON.stringify(options) })
    .returningAll()
    .executeTakeFirstOrThrow()
  const row = { ...stored, counts: options.map(() => 0) }
  const messageId = await writeOfficialText(tx, asking.account, row.teamId, {
    text: `${voteAnnouncements.started[0]}${row.title}`,
    marks: extensionOf(row),
  })
  await tx.updateTable('votes').set({ messageId }).where('id', '=', row.id).execute()
  return show(tx, asking, row)
}

/** Each account votes once. Repeating the same ballot changes nothing. */
export async function castVote(tx: Tx, asking: Voter, id: number, chosen: readonly string[]): Promise<Vote> {
  await tx.lock(`vote ${id}`)
  const row = await requireVote(tx, asking.account, id)
  await refuseBanned(tx, row.teamId)
  const optionIds = JSON.stringify(optionsOf(row).flatMap(option => (chosen.includes(option.id) ? [option.id] : [])))
  const earlier = await findBallot(tx, asking, row)
  if (earlier)
    return earlier.optionIds === optionIds ? showTo(earlier, await withCounts(tx, row)) : refuse(['你已经投过票了', 'You have voted already'])
  if (row.status !== VoteStatus.open || row.endsAt <= tx.now) refuse(['这个投票已经结束了', 'This vote has ended'])
  if (chosen.some(option => !optionsOf(row).some(known => known.id === option))) refuse(['没有这个选项', 'There is no such option'])
  if (chosen.length > row.maxChoices) refuse([`最多只能选 ${row.maxChoices} 项`, `Choose at most ${row.maxChoices}`])
  const castAt = row.anonymous ? 0 : tx.now
  await tx
    .insertInto('ballots')
    .values({ voteId: id, voter: voterOf(asking, row), optionIds, castAt })
    .execute()
  return showTo({ optionIds }, await changeVote(tx, row, { totalVoters: row.totalVoters + 1 }))
}

export async function closeVote(tx: Tx, asking: Voter, id: number): Promise<Vote> {
  await tx.lock(`vote ${id}`)
  const row = await requireVote(tx, asking.account, id)
  await refuseBanned(tx, row.teamId)
  if (row.creatorId !== asking.account) refuse(['只有发起人能终止投票', 'Only who started the vote can end it'], ImCode.forbidden)
  return show(tx, asking, await (row.status === VoteStatus.open ? endVote(tx, row) : withCounts(tx, row)))
}

/** Ends votes whose time is over. Another server may do the same at the same moment. */
export async function endDueVotes({ db, clock }: App): Promise<void> {
  const due = await db.read.selectFrom('votes').select('id').where('status', '=', VoteStatus.open).where('endsAt', '<=', clock.now()).execute()
  for (const { id } of due) {
    await db.write(async tx => {
      await tx.lock(`vote ${id}`)
      const row = await tx.selectFrom('votes').selectAll().where('id', '=', id).where('status', '=', VoteStatus.open).executeTakeFirst()
      if (row) await endVote(tx, row)
    })
  }
}

async function endVote(tx: Tx, row: VoteRow): Promise<CountedVote> {
  const ended = await changeVote(tx, row, { status: VoteStatus.ended, endsAt: Math.min(row.endsAt, tx.now) })
  const team = await tx.selectFrom('teams').select('bannedAt').where('id', '=', row.teamId).executeTakeFirstOrThrow()
  // Sends no message if the team is banned, or if the creator, its sender, has left the team.
  if (!team.bannedAt && (await findMember(tx, row.teamId, row.creatorId))) {
    await writeOfficialText(tx, row.creatorId, row.teamId, { text: `${voteAnnouncements.ended[0]}${row.title}`, marks: extensionOf(ended) })
  }
  return ended
}

/** Changes the vote, and then the message that announced it, which shows the current result. */
async function changeVote(tx: Tx, row: VoteRow, change: Partial<Pick<VoteRow, 'status' | 'totalVoters' | 'endsAt'>>): Promise<CountedVote> {
  const version = row.version + 1
  await tx
    .updateTable('votes')
    .set({ ...change, version })
    .where('id', '=', row.id)
    .execute()
  const renewed = await withCounts(tx, { ...row, ...change, version })
  await changeOfficialText(tx, row.messageId, { marks: extensionOf(renewed) })
  return renewed
}

type CountedVote = VoteRow & Pick<VoteMark, 'counts'>

/** Counts the ballots for each option. */
async function withCounts(db: Reader, row: VoteRow): Promise<CountedVote> {
  const taken = optionsOf(row).map(({ id }) => sql<number>`count(case when "optionIds" like ${`%"${id}"%`} then 1 end)`.as(id))
  const counts = await db.selectFrom('ballots').select(taken).where('voteId', '=', row.id).executeTakeFirstOrThrow()
  return { ...row, counts: optionsOf(row).map(({ id }) => counts[id] ?? 0) }
}

function extensionOf({ id, version, totalVoters, status, creatorId, voteType, counts }: CountedVote): { yxVote: VoteMark } {
  return { yxVote: { id: String(id), version, totalVoters, status, creator: creatorId, voteType, counts } }
}

async function requireVote(db: Reader, account: string, id: number): Promise<VoteRow> {
  const row = await db.selectFrom('votes').selectAll().where('id', '=', id).executeTakeFirst()
  if (!row) return refuse(['这个投票不存在或已被删除', 'This vote does not exist or was deleted'])
  if (!(await findMember(db, row.teamId, account)))
    refuse(['只有群成员能看到这个投票', 'Only members of the group can see this vote'], ImCode.notMember)
  return row
}

const findBallot = (db: Reader, asking: Voter, row: VoteRow) =>
  db.selectFrom('ballots').select('optionIds').where('voteId', '=', row.id).where('voter', '=', voterOf(asking, row)).executeTakeFirst()

const optionsOf = ({ options }: VoteRow) =>
  (JSON.parse(options) as string[]).map((content, index) => ({ id: String(index + 1), seq: index + 1, content }))

const show = async (db: Reader, asking: Voter, row: CountedVote): Promise<Vote> => showTo(await findBallot(db, asking, row), row)

/** `own`: the ballot of the account that sees the vote, if it has voted. */
function showTo(own: Pick<BallotRow, 'optionIds'> | undefined, row: CountedVote): Vote {
  const { id, teamId, title, creatorId, voteType, maxChoices, status, version, totalVoters, endsAt, counts } = row
  return {
    id: String(id),
    teamId,
    title,
    creator: creatorId,
    voteType,
    maxChoices,
    anonymous: row.anonymous === 1,
    status,
    version,
    totalVoters,
    expireTime: formatChinaTime(endsAt),
    myOptionIds: own ? (JSON.parse(own.optionIds) as string[]) : [],
    options: optionsOf(row).map((option, index) => ({ ...option, count: counts[index] ?? 0 })),
  }
}
