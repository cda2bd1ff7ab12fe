import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Announcement } from '#common/announcements.ts'
import { TeamNoticeType } from '#common/im/records.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const draft = { title: ' 周六七点集合 ', content: '地铁站 B 口，记得带水' }
const pathOf = (teamId: string, id = '') => `/api/team/${teamId}/announcements${id && `/${id}`}`
const publish = async (by: TestAccount, teamId: string, title = draft.title) =>
  (await by.post<Announcement>(pathOf(teamId), { ...draft, title })).data?.id ?? ''

test("members are notified of an announcement, and the team's record shows the newest one", async () => {
  const [anna, ben] = [await server.account({ name: '安娜' }), await server.account()]
  const teamId = await server.team(anna, { members: [ben] })
  const device = await ben.connect()
  const first = await publish(anna, teamId)
  expect((await device.next('onTeamInfoUpdated')).team.announcement).toBe('周六七点集合')
  const updatedTeamInfo = { announcement: '周六七点集合' }
  expect((await device.next('onReceiveMessages')).messages).toMatchObject([{ attachment: { type: TeamNoticeType.update, updatedTeamInfo } }])

  const second = await publish(anna, teamId, '改到周日')
  await anna.put(pathOf(teamId, first), { title: '周六取消', content: '下雨' })
  expect((await ben.get(pathOf(teamId))).data).toMatchObject({
    list: [
      { id: second, teamId, title: '改到周日', publisherAccount: anna.id, publisherNickname: '安娜', createTime: '2026-03-07T04:00:00.000Z' },
      { id: first, title: '周六取消', content: '下雨' },
    ],
  })
  await anna.delete(pathOf(teamId, second))
  expect(await device.ask('getTeamInfo', { teamId })).toMatchObject({ announcement: '周六取消' })
})

test('only the owner and managers can write announcements, and only members can read them', async () => {
  const [anna, ben, carl, stranger] = [await server.account(), await server.account(), await server.account(), await server.account()]
  const teamId = await server.team(anna, { managers: [ben], members: [carl] })
  const id = await publish(ben, teamId)
  const foreignTeam = await server.team(stranger)
  const refusals = [
    await carl.post(pathOf(teamId), draft),
    await carl.put(pathOf(teamId, id), draft),
    await carl.delete(pathOf(teamId, id)),
    await stranger.get(pathOf(teamId)),
    await stranger.put(pathOf(foreignTeam, id), draft),
    await stranger.delete(pathOf(foreignTeam, id)),
    await anna.post(pathOf(teamId), { ...draft, content: ' ' }),
  ]
  expect(refusals.map(({ message }) => message)).toEqual([
    '暂无权限',
    '暂无权限',
    '暂无权限',
    '群成员不存在',
    '公告已被删除',
    '公告已被删除',
    '请填写公告内容',
  ])
  expect((await carl.get(pathOf(teamId))).data).toMatchObject({ list: [{ id }] })
})
