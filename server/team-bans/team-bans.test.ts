import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TeamBanAppeal } from '#common/ban-appeals.ts'
import { day } from '#common/durations.ts'
import { ImCode } from '#common/im/codes.ts'
import type { ListPage } from '#common/pages.ts'
import { uploadPicture } from '#server/files/testing.ts'
import { chatIn, textIn } from '#server/im/testing.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

async function bannedTeam() {
  const [owner, member] = [await server.account(), await server.account()]
  const teamId = await server.team(owner, { members: [member] })
  const device = await member.connect()
  await server.admin(`ban-team ${teamId} 7 广告`)
  return { owner, member, teamId, device }
}

const appeal = (by: TestAccount, teamId: string, more: object = {}) =>
  by.post('/api/team/ban-appeal/submit', { appeal_type: 'group_ban', target_id: teamId, reason_code: 'spam', user_statement: ' 误会 ', ...more })
const appealsOf = async (owner: TestAccount) => (await owner.get<ListPage<TeamBanAppeal>>('/api/team/ban-appeal/list')).data?.list ?? []

test('members are notified when their team is banned and when the ban ends', async () => {
  const { teamId, device, member } = await bannedTeam()
  const ban = { reason: '广告', until: '2026-03-14 12:00:00' }
  expect((await device.next('onTeamInfoUpdated')).team).toMatchObject({ isTeamEffective: false, ban })
  expect((await device.next('onReceiveMessages')).messages).toMatchObject([{ attachment: { updatedTeamInfo: { ban } } }])
  const inList = () => device.ask('getConversation', chatIn(member, teamId))
  expect(await inList()).toMatchObject({ isBanned: true })
  expect((await device.request('sendMessage', textIn(teamId))).code).toBe(ImCode.teamMuted)

  await server.advance(7 * day)
  const { team } = await device.next('onTeamInfoUpdated')
  expect([team.isTeamEffective, team.ban]).toEqual([true, undefined])
  expect((await inList())?.isBanned).toBeUndefined()
  expect((await device.request('sendMessage', textIn(teamId))).code).toBe(ImCode.ok)
})

test('the owner of a banned team has one open appeal at a time, on which the operator decides', async () => {
  const { owner, member, teamId, device } = await bannedTeam()
  const open = await server.team(owner)
  expect(await appeal(member, teamId)).toMatchObject({ message: '仅群主可发起申诉' })
  expect(await appeal(owner, open)).toMatchObject({ message: '该群没有被封禁' })
  expect(await appeal(owner, teamId, { user_statement: ' ' })).toMatchObject({ message: '请填写申诉说明' })
  expect(await appeal(owner, teamId)).toMatchObject({ code: 0 })
  expect(await appeal(owner, teamId)).toMatchObject({ message: '已有一条申诉在等待审核' })

  const [first] = await appealsOf(owner)
  expect(first).toMatchObject({ teamId, status: 0, userStatement: '误会', attachments: [] })
  expect(await server.admin('team-appeals')).toMatchObject({ text: expect.stringContaining(`${first?.id}  2026-`) })
  const withdraw = (by: TestAccount, id = first?.id) => by.delete(`/api/team/ban-appeal/${id}`)
  expect(await withdraw(member)).toMatchObject({ code: 1000 })
  expect(await withdraw(owner)).toEqual({ code: 0 })
  expect(await server.admin(`team-appeal ${first?.id} accept`)).toMatchObject({ exitCode: 1 })

  const again = async () => {
    await appeal(owner, teamId)
    return (await appealsOf(owner))[0]?.id
  }
  await server.admin(`team-appeal ${await again()} refuse 确有 广告`)
  await server.admin(`team-appeal ${await again()} accept`)
  expect(await appealsOf(owner)).toMatchObject([{ status: 1 }, { status: 2, rejectReason: '确有 广告' }, { status: 3 }])
  expect((await device.request('sendMessage', textIn(teamId))).code).toBe(ImCode.ok)
})

test("an appeal takes only the owner's own pictures, which the owner can open later", async () => {
  const { owner, member, teamId } = await bannedTeam()
  const upload = (by: TestAccount) => uploadPicture(server, 'appeal', by)
  expect(await appeal(owner, teamId, { attachments: [await upload(member)] })).toMatchObject({ message: '请重新上传图片' })
  expect(await appeal(owner, teamId, { attachments: [await upload(owner)] })).toMatchObject({ code: 0 })
  const [address = ''] = (await appealsOf(owner))[0]?.attachments ?? []
  expect((await fetch(server.address + address)).status).toBe(200)
})
