import { afterAll, beforeAll, expect, test } from 'vitest'
import { PageQuery, pageOf } from './core/pages.ts'
import { startTestServer, type TestServer } from './testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** Each title contains the time of the last change. Letters show the order of insertion. */
const rows = [
  { title: '5a', updatedAt: 5 },
  { title: '9', updatedAt: 9 },
  { title: '5b', updatedAt: 5 },
  { title: '5c', updatedAt: 5 },
  { title: '1', updatedAt: 1 },
]

test.each([
  [{}, ['1', '5c', '5b', '9', '5a']],
  [{ by: 'announcements.updatedAt' }, ['9', '5c', '5b', '5a', '1']],
  [{ by: 'updatedAt', ascending: true }, ['1', '5a', '5b', '5c', '9']],
] as const)('in the order %j, pages of every size show each row once', async (order, titles) => {
  const teamId = `ordered ${JSON.stringify(order)}`
  const common = { teamId, content: '', publisherId: '', createdAt: 0 }
  await server.app.db.write(tx =>
    tx
      .insertInto('announcements')
      .values(rows.map(row => ({ ...common, ...row })))
      .execute(),
  )
  const found = server.app.db.read.selectFrom('announcements').selectAll().where('teamId', '=', teamId)
  for (const size of [1, 2, 5]) {
    const read: string[] = []
    let after: string | undefined
    do {
      const page = await pageOf(found, PageQuery.parse({ after, size }), shown => shown.map(({ title }) => title), order)
      read.push(...page.list)
      after = page.next
    } while (after)
    expect(read).toEqual(titles)
  }
})

test('a malformed cursor is refused', async () => {
  const anna = await server.account()
  const teamId = await server.team(anna)
  for (const after of ['1-2', 'x', '-1', '1e9']) {
    expect(await anna.get(`/api/team/${teamId}/announcements?after=${after}`)).toMatchObject({ message: expect.stringMatching('after') })
  }
})
