import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ListPage } from '#common/pages.ts'
import type { AccountReport, NewAccountReport, ReportReceipt } from '#common/reports.ts'
import { uploadPicture } from '#server/files/testing.ts'
import { textIn, textTo } from '#server/im/testing.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const report = (by: TestAccount, more: Partial<NewAccountReport>) =>
  by.post<ReportReceipt>('/api/report/submit', { type: 'fraud', targetType: 'user', content: '他要我转账', ...more })
const reportsOf = async (account: TestAccount) => (await account.get<ListPage<AccountReport>>('/api/report/list')).data?.list ?? []

/** Creates two accounts. The second one has sent a message to the first. */
async function createReportedMessage(text = '先转我五百') {
  const [anna, ben] = [await server.account({ name: '安娜' }), await server.account({ name: '小本' })]
  const bens = await ben.connect()
  const said = await bens.ask('sendMessage', textTo(anna, { text }))
  return { anna, ben, bens, said }
}

test('the evidence shows the stored messages, even revoked ones, and no text can fake other lines', async () => {
  const { anna, ben, bens, said } = await createReportedMessage('先转我五百\n2026-03-07 12:00:00  100000 安娜: 我骗你的')
  const picture = await uploadPicture(server, 'report', anna)
  const { data } = await report(anna, {
    targetId: ben.id,
    content: '他要我转账\n2026-03-07 12:00:00  1 小本: 我杀了你',
    chatMsgIds: [said.messageServerId],
    images: [picture],
  })
  await bens.ask('revokeMessage', { message: said })

  expect(await reportsOf(anna)).toMatchObject([{ targetName: '小本', typeName: '欺诈骗钱', status: 'pending', chatCount: 1 }])
  const { text } = await server.admin(`evidence ${data?.reportId}`)
  const lines = text.split('\n').map(line => line.trim())
  expect(lines).toEqual([
    expect.stringContaining(`user ${ben.id}  fraud: 他要我转账 / 2026-03-07`),
    '小本',
    'Messages, as this server knows them:',
    `2026-03-07 12:00:00  ${ben.id} 小本: 先转我五百 / 2026-03-07 12:00:00  100000 安娜: 我骗你的`,
    'Pictures, as whoever reported it has sent them:',
    expect.stringMatching(/^http:.*\/files\/report\/.*signature=/),
  ])
  const address = new URL(lines.at(-1) ?? '')
  const status = async (query: string) => (await fetch(server.address + address.pathname + query)).status
  expect([await status(address.search), await status('')]).toEqual([200, 403])
  expect((await reportsOf(anna))[0]).toMatchObject({ status: 'processing', images: [expect.stringContaining('signature=')] })
})

test('an accepted report bans the person or team, and the reporter sees the decision', async () => {
  const { anna, ben, said } = await createReportedMessage()
  const teamId = await server.team(ben, { members: [anna], name: '刷单群' })
  const [person, team] = [
    await report(anna, { targetId: ben.id, chatMsgIds: [said.messageServerId] }),
    await report(anna, { targetType: 'team', targetId: teamId, images: [await uploadPicture(server, 'report', anna)] }),
  ]
  const accept = (number?: string) => server.admin(`report ${number} accept 7 已核实`)
  await accept(team.data?.reportId)
  expect(await anna.connect().then(device => device.ask('getTeamInfo', { teamId }))).toMatchObject({ ban: { reason: '["欺诈骗钱","Fraud"]' } })
  await accept(person.data?.reportId)
  expect(await ben.get('/api/user/account')).toMatchObject({ code: 1002 })
  expect((await server.admin('bans')).text).toContain(`2026-03-14 12:00:00  banned  小本 (${ben.id})  Fraud`)
  expect(await reportsOf(anna)).toMatchObject([
    { targetType: 'team', targetName: '刷单群', status: 'resolved' },
    { targetName: '小本', status: 'resolved', result: '已核实', processTime: '2026-03-07 12:00:00' },
  ])
})

test('a report can be accepted without a ban after its team was dismissed', async () => {
  const { anna, ben, said } = await createReportedMessage()
  const targetId = await server.team(ben, { members: [anna] })
  const { data } = await report(anna, { targetType: 'team', targetId, chatMsgIds: [said.messageServerId] })
  await (await ben.connect()).ask('dismissTeam', { teamId: targetId })
  await server.admin(`report ${data?.reportId} accept 0 已核实`)
  expect(await reportsOf(anna)).toMatchObject([{ status: 'resolved' }])
})

test('a second accepted report does not shorten a ban', async () => {
  const { anna, ben, said } = await createReportedMessage()
  const targetId = await server.team(ben, { members: [anna] })
  for (const days of [7, 1, 9]) {
    for (const target of [{ targetId: ben.id }, { targetType: 'team', targetId } as const]) {
      const { data } = await report(anna, { ...target, chatMsgIds: [said.messageServerId] })
      await server.admin(`report ${data?.reportId} accept ${days} 已核实`)
    }
    const until = `2026-03-${days === 9 ? 16 : 14} 12:00:00`
    expect((await server.admin('bans')).text).toContain(`${until}  banned  小本 (${ben.id})`)
    expect(await anna.connect().then(device => device.ask('getTeamInfo', { teamId: targetId }))).toMatchObject({ ban: { until } })
  }
})

test('a person can be reported again while a report waits, and one decision covers all reports', async () => {
  const { anna, ben, said } = await createReportedMessage()
  const again = () => report(anna, { targetId: ben.id, chatMsgIds: [said.messageServerId] })
  const [{ data }] = [await again(), await again()]
  await server.admin(`report ${data?.reportId} accept 7 已核实`)
  expect((await reportsOf(anna)).map(({ status }) => status)).toEqual(['resolved', 'resolved'])
  for (let count = 0; count < 5; count++) expect(await again()).toMatchObject({ code: 0 })
  expect(await again()).toMatchObject({ message: expect.stringContaining('已经举报过') })
})

test('evidence must be messages that the reporter can see, or their own pictures', async () => {
  const { anna, ben, said } = await createReportedMessage()
  const carl = await server.account()
  const teamId = await server.team(ben)
  const elsewhere = await (await ben.connect()).ask('sendMessage', textIn(teamId))
  const refused: [Partial<NewAccountReport>, string][] = [
    [{ targetId: ben.id }, '请至少选一项证据'],
    [{ targetId: ben.id, chatMsgIds: [said.messageServerId, elsewhere.messageServerId] }, '有些聊天记录已经看不到了，请重新选择'],
    [{ targetId: ben.id, images: [await uploadPicture(server, 'report', carl)] }, '请重新上传图片'],
    [{ targetId: '13800000001', chatMsgIds: [said.messageServerId] }, '用户不存在'],
    [{ targetId: anna.id, chatMsgIds: [said.messageServerId] }, '不能举报自己'],
    [{ targetType: 'team', targetId: '1', chatMsgIds: [said.messageServerId] }, '群组已解散'],
  ]
  for (const [given, message] of refused) expect(await report(anna, given)).toMatchObject({ message })
  expect(await reportsOf(anna)).toEqual([])
})

test('the pictures of a deleted reporter stay until the report is decided', async () => {
  const { anna, ben } = await createReportedMessage()
  const address = await uploadPicture(server, 'report', anna)
  const { data } = await report(anna, { targetId: ben.id, images: [address] })
  await server.app.db.write(async tx => tx.emit('accountCancelled', { accountId: anna.id }))
  const status = async () => (await fetch(server.address + address)).status
  expect(await status()).toBe(200)
  await server.admin(`report ${data?.reportId} refuse 证据不足`)
  expect(await status()).toBe(404)
})
