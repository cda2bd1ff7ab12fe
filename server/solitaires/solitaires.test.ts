import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSolitaireMark, type Solitaire } from '#common/solitaires.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const start = (by: TestAccount, teamId: string) =>
  by.post<Solitaire>('/api/solitaire/create', { teamId, title: ' 周末聚餐 ', allowCustomContent: false })
const join = (by: TestAccount, id = '') => by.post<Solitaire>(`/api/solitaire/${id}/join`)

test('when a member signs up, the list in the chat is updated for everybody', async () => {
  const [anna, ben] = [await server.account({ name: '安娜' }), await server.account({ name: '小本' })]
  const teamId = await server.team(anna, { members: [ben] })
  const bens = await ben.connect()
  await bens.ask('updateTeamMemberNick', { teamId, accountId: ben.id, nick: '小本\n妈妈' })
  const { data: started } = await start(anna, teamId)
  expect(started).toMatchObject({ total: 1, joined: true, entries: [{ seq: 1, accId: anna.id, nickname: '安娜' }] })
  const [first] = (await bens.next('onReceiveMessages')).messages
  expect(first?.text).toBe('群里接龙\n【周末聚餐】\n1. 安娜\n共 1 人参加')
  expect((await ben.get(`/api/solitaire/${started?.id}`)).data).toMatchObject({ joined: false })

  const { data: joined } = await join(ben, started?.id)
  expect(joined).toMatchObject({ total: 2, joined: true })
  const { message } = await bens.next('onMessageModified')
  expect(message.text).toBe('群里接龙\n【周末聚餐】\n1. 安娜\n2. 小本 妈妈\n共 2 人参加')
  expect(readSolitaireMark(message.serverExtension)).toEqual({ id: started?.id, total: 2 })
  expect((await join(ben, started?.id)).data).toEqual(joined)
})

test('members who sign up at the same moment get different positions', async () => {
  const anna = await server.account()
  const members = await Promise.all(Array.from({ length: 30 }, () => server.account()))
  const teamId = await server.team(anna, { members })
  const { data: started } = await start(anna, teamId)
  await Promise.all(members.flatMap(member => [join(member, started?.id), join(member, started?.id)]))
  const { data } = await anna.get<Solitaire>(`/api/solitaire/${started?.id}`)
  expect(data?.entries.map(({ seq }) => seq)).toEqual(Array.from({ length: 31 }, (_, index) => index + 1))
  expect(new Set(data?.entries.map(({ accId }) => accId)).size).toBe(31)
})

test('only members can sign up, a muted member cannot start a list, and nobody can sign up in a banned team', async () => {
  const [anna, ben, stranger] = [await server.account(), await server.account(), await server.account()]
  const teamId = await server.team(anna, { members: [ben], chatBannedMode: 1 })
  const { data: started } = await start(anna, teamId)
  const answers = [await start(ben, teamId), await join(stranger, started?.id), await join(ben, '0')]
  await server.admin(`ban-team ${teamId} 3 广告`)
  answers.push(await join(ben, started?.id))
  expect(answers.map(({ message }) => message)).toEqual([
    '现在不能在群里发言',
    '只有群成员能参与这个接龙',
    '这个接龙不存在或已被删除',
    '该群已被封禁',
  ])
})
