import type { FastifyRequest } from 'fastify'
import { day } from '#common/durations.ts'
import type { Reader, Tx } from './database.ts'
import type { Module } from './module.ts'
import { badArgument, refuse } from './refusal.ts'
import { statement } from './statement.ts'
import { createTable } from './tables.ts'

/** What an account asks for under a key of its own: the same again when the answer was lost. */
interface KeyedRequest {
  accountId: string
  /** With the ids in its path. */
  call: string
  key: string
}
interface FirstAnswerRow extends KeyedRequest {
  /** In JSON; empty for none. */
  answer: string
  askedAt: number
}
declare module './database.ts' {
  interface Tables {
    firstAnswers: FirstAnswerRow
  }
}

/** Apps try again for some minutes; people come back to a post that was not published. */
const keptFor = 7 * day

export const firstAnswers: Module = {
  migrations: {
    'first answers': db =>
      createTable(
        db,
        'firstAnswers',
        { accountId: 'text', call: 'text', key: 'text', answer: 'text', askedAt: 'number' },
        { key: ['accountId', 'call', 'key'], clustered: true, indexes: { firstAnswersByTime: ['askedAt'] } },
      ),
  },
  personal: ['firstAnswers.accountId'],
  start({ db, jobs }) {
    jobs.every(3600_000, 'forget first answers', () => db.write(forgetOld))
  },
}

export function keyedRequest(accountId: string, { headers, method, url }: FastifyRequest): KeyedRequest | undefined {
  const key = headers['idempotency-key']?.toString()
  if (key === undefined) return undefined
  if (!/^[\w-]{1,64}$/.test(key)) refuse(badArgument('Idempotency-Key'))
  return { accountId, call: `${method} ${url.replace(/\?.*/, '')}`, key }
}

const find = statement<KeyedRequest>()((db, value) =>
  db
    .selectFrom('firstAnswers')
    .select('answer')
    .where('accountId', '=', value('accountId'))
    .where('call', '=', value('call'))
    .where('key', '=', value('key')),
)

export async function findFirstAnswer(db: Reader, request: KeyedRequest): Promise<{ data: unknown } | undefined> {
  const [found] = await find(db, request)
  return found && { data: found.answer === '' ? undefined : JSON.parse(found.answer) }
}

const keep = statement<FirstAnswerRow>()((db, value) =>
  db.insertInto('firstAnswers').values({
    accountId: value('accountId'),
    call: value('call'),
    key: value('key'),
    answer: value('answer'),
    askedAt: value('askedAt'),
  }),
)

/** The work and its answer are stored together, or neither is: a refusal leaves nothing behind. */
export async function once<T>(tx: Tx, request: KeyedRequest, work: () => Promise<T>): Promise<T> {
  const first = await findFirstAnswer(tx, request)
  if (first) return first.data as T
  const data = await work()
  // Of two at the same moment, the second one begins anew here, and finds the first.
  await keep(tx, { ...request, answer: JSON.stringify(data) ?? '', askedAt: tx.now })
  return data
}

async function forgetOld(tx: Tx): Promise<void> {
  await tx
    .deleteFrom('firstAnswers')
    .where('askedAt', '<=', tx.now - keptFor)
    .execute()
}
