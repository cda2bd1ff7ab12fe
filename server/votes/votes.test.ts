import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ListPage } from '#common/pages.ts'
import { type Ballot, readVoteMark, type Vote, type VoteDraft } from '#common/votes.ts'
import { chatIn } from '#server/im/testing.ts'
import { startTestServer, TestAccount, type TestServer } from '#server/testing.ts'
import { endDueVotes } from './votes.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

// The clock of the test server starts at noon in China.
const inAnHour = '2026-03-07 13:00:00'
const start = async (by: TestAccount, teamId: string, draft: Partial<VoteDraft> = {}) => {
  const usual = { title: ' 周末去哪儿 ', voteType: 1, maxChoices: 3, anonymous: false, expireTime: inAnHour, options: ['爬山', '骑行', '在家'] }
  return by.post<Vote>('/api/vote/create', { teamId, ...usual, ...draft })
}
const startGood = async (...given: Parameters<typeof start>): Promise<Vote> => {
  const { data, message } = await start(...given)
  if (!data) throw new Error(message)
  return data
}
const cast = (by: TestAccount, { id }: Vote, ...optionIds: string[]) => by.post<Vote>(`/api/vote/${id}/cast`, { optionIds }, 'key')
const ballots = async (by: TestAccount, { id }: Vote, query = '') => (await by.get<ListPage<Ballot>>(`/api/vote/${id}/ballots${query}`)).data?.list
const openVotes = async (by: TestAccount, teamId: string) => (await by.get<ListPage<Vote>>(`/api/team/${teamId}/votes?status=1`)).data?.list

test('a vote is announced in the team, and each ballot updates that message', async () => {
  const [anna, ben] = [await server.account({ name: '安娜', extension: '{"bubbleStyle":"round"}' }), await server.account({ name: '小本' })]
  const teamId = await server.team(anna, { members: [ben] })
  const bens = await ben.connect()
  const vote = await startGood(anna, teamId, { voteType: 2, maxChoices: 9 })
  expect(vote).toMatchObject({ title: '周末去哪儿', maxChoices: 3, status: 1, totalVoters: 0, expireTime: inAnHour, myOptionIds: [] })
  const [announced] = (await bens.next('onReceiveMessages')).messages
  expect(announced).toMatchObject({
    senderId: anna.id,
    text: '发起了投票：周末去哪儿',
    serverExtension: expect.stringContaining('"senderBubble":"round"'),
  })
  expect(readVoteMark(announced?.serverExtension)).toEqual({ id: vote.id, version: 1, totalVoters: 0, status: 1, counts: [0, 0, 0] })

  const { data: after } = await cast(ben, vote, '3', '1')
  expect(after).toMatchObject({
    totalVoters: 1,
    myOptionIds: ['1', '3'],
    options: [{ count: 1 }, { count: 0 }, { count: 1 }],
  })
  expect(await ballots(anna, vote)).toEqual([{ accId: ben.id, nickname: '小本', optionIds: ['1', '3'] }])
  const { message } = await bens.next('onMessageModified')
  expect(message).toMatchObject({ messageServerId: announced?.messageServerId, text: '发起了投票：周末去哪儿' })
  expect(readVoteMark(message.serverExtension)).toMatchObject({ version: after?.version, totalVoters: 1, counts: [1, 0, 1] })

  // The app retries because it got no response.
  expect((await cast(ben, vote, '1', '3')).data).toEqual(after)
  expect(await cast(ben, vote, '2')).toMatchObject({ message: '你已经投过票了' })
  expect(await openVotes(anna, teamId)).toEqual([{ ...after, myOptionIds: [] }])
  expect((await anna.post<Vote>(`/api/vote/${vote.id}/close`)).data).toMatchObject({ status: 2, expireTime: '2026-03-07 12:00:00' })
})

test('ballots cast at the same moment all count, and each raises the version', async () => {
  const anna = await server.account()
  const members = await Promise.all(Array.from({ length: 25 }, () => server.account()))
  const vote = await startGood(anna, await server.team(anna, { members }))
  const annas = await anna.connect()
  const answers = await Promise.all(members.flatMap((member, index) => [0, 1].map(() => cast(member, vote, String((index % 3) + 1)))))
  expect(answers.filter(({ code }) => code !== 0)).toEqual([])
  const { data } = await anna.get<Vote>(`/api/vote/${vote.id}`)
  expect(data).toMatchObject({ totalVoters: 25, version: 26, options: [{ count: 9 }, { count: 8 }, { count: 8 }] })
  const first = await anna.get<ListPage<Ballot>>(`/api/vote/${vote.id}/ballots`)
  const voters = [...(first.data?.list ?? []), ...((await ballots(anna, vote, `?after=${first.data?.next}`)) ?? [])].map(({ accId }) => accId)
  expect(voters.sort()).toEqual(members.map(({ id }) => id).sort())

  // Further changes within a second are sent as one.
  await server.advance(1000)
  const told = [await annas.next('onMessageModified'), await annas.next('onMessageModified')]
  expect(told.map(({ message }) => readVoteMark(message.serverExtension)?.totalVoters)).toEqual([1, 25])
})

test('no response, event or table reveals who chose what in an anonymous vote', async () => {
  const [anna, ben, carl] = [await server.account(), await server.account(), await server.account()]
  const teamId = await server.team(anna, { members: [ben, carl] })
  const annas = await anna.connect()
  const vote = await startGood(anna, teamId, { anonymous: true })
  const seen: unknown[] = []
  for (const [voter, choice] of [
    [carl, '2'],
    [ben, '1'],
  ] as const) {
    expect((await cast(voter, vote, choice)).data).toMatchObject({ myOptionIds: [choice] })
    seen.push(await anna.get(`/api/vote/${vote.id}`), await ballots(anna, vote), await openVotes(anna, teamId), await annas.next('onMessageModified'))
    await server.advance(1000)
  }
  seen.push(
    await anna.post(`/api/vote/${vote.id}/close`),
    await annas.ask('getMessagePage', { ...chatIn(anna, teamId), direction: 'older', limit: 50 }),
  )
  const { read } = server.app.db
  const stored = await read.selectFrom('ballots').selectAll().where('voteId', '=', Number(vote.id)).execute()
  expect(new Set(stored.map(({ castAt }) => castAt)).size).toBe(1)
  seen.push(stored, await read.selectFrom('votes').selectAll().execute(), await read.selectFrom('firstAnswers').selectAll().execute(), annas.events)
  for (const { id } of [ben, carl]) expect(JSON.stringify(seen)).not.toContain(id)
  expect((await ben.get<Vote>(`/api/vote/${vote.id}`)).data).toMatchObject({ totalVoters: 2, myOptionIds: ['1'] })
})

test('a vote whose time ended while the server was down is closed and announced once', async () => {
  const early = await startTestServer()
  const [anna, ben] = [await early.account(), await early.account()]
  const teamId = await early.team(anna, { members: [ben] })
  const vote = await startGood(anna, teamId)
  await early.close({ keepData: true })

  const late = await startTestServer(early.dataDir)
  const [annaLate, benLate] = [anna, ben].map(({ id, token, imToken }) => new TestAccount(late, id, token, imToken))
  if (!annaLate || !benLate) throw new Error()
  late.clock.advance(3600_000)
  expect(await cast(benLate, vote, '1')).toMatchObject({ message: '这个投票已经结束了' })
  expect(await openVotes(benLate, teamId)).toEqual([])
  // Two servers may run this job at the same time.
  await Promise.all([endDueVotes(late.app), endDueVotes(late.app)])
  await late.advance(1000)
  const messages = await (await benLate.connect()).ask('getMessagePage', { ...chatIn(ben, teamId), direction: 'older', limit: 50 })
  const told = messages.map(({ text, serverExtension }) => [text, readVoteMark(serverExtension)?.status])
  expect(told.sort()).toEqual([
    ['发起了投票：周末去哪儿', 2],
    ['投票已结束：周末去哪儿', 2],
  ])
  expect((await annaLate.post<Vote>(`/api/vote/${vote.id}/close`)).data).toMatchObject({ status: 2, version: 2 })
  await late.close()
})

test('requests from people without the right to vote, or to start or end a vote, are refused', async () => {
  const [anna, ben, carl, stranger] = [await server.account(), await server.account(), await server.account(), await server.account()]
  const teamId = await server.team(anna, { members: [ben, carl] })
  const vote = await startGood(ben, teamId)
  const carls = await carl.connect()
  await carls.ask('leaveTeam', { teamId })
  const annas = await anna.connect()
  await annas.ask('setTeamChatBannedMode', { teamId, mode: 1 })
  const answers = [
    await start(ben, teamId),
    await start(stranger, teamId),
    await stranger.get(`/api/vote/${vote.id}`),
    await cast(carl, vote, '1'),
    await carl.get(`/api/team/${teamId}/votes?status=1`),
    await anna.post(`/api/vote/${vote.id}/close`),
    await cast(ben, vote, '1', '2'),
    await cast(ben, vote, '4'),
    await cast(ben, vote),
    await start(anna, teamId, { expireTime: '2026-03-07 11:59:59' }),
    await start(anna, teamId, { options: ['A', 'A '] }),
    await start(anna, teamId, { options: ['A'] }),
    // Muted members can vote.
    await cast(ben, vote, '1'),
  ]
  await server.admin(`ban-team ${teamId} 3 广告`)
  answers.push(await cast(anna, vote, '1'), await ben.post(`/api/vote/${vote.id}/close`), await ben.get(`/api/vote/${vote.id}`))
  expect(answers.map(({ message = 'ok' }) => message)).toEqual([
    '现在不能在群里发言',
    '现在不能在群里发言',
    '只有群成员能看到这个投票',
    '只有群成员能看到这个投票',
    '群成员不存在',
    '只有发起人能终止投票',
    '最多只能选 1 项',
    '没有这个选项',
    '请先选一个选项',
    '结束时间要晚于现在',
    '选项不能重复',
    '至少要留 2 个选项',
    'ok',
    '该群已被封禁',
    '该群已被封禁',
    'ok',
  ])
})
