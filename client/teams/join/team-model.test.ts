import { beforeEach, expect, test, vi } from 'vitest'
import { openTeamChat } from '#client/chat/page/pages.ts'
import { ImCode } from '#common/im/codes.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { ImResult } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { TeamModel } from './team-model.ts'

vi.mock('#client/chat/page/pages.ts', () => ({ openTeamChat: vi.fn() }))
vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))
beforeEach(() => void vi.clearAllMocks())

const team = (joinMode: number) => ({ code: 200, data: { joinMode } })

test.each<[string, ImResult<unknown>, string | undefined]>([
  ['everybody gets into an open team at once', team(0), undefined],
  ['a member gets into the chat at once', { code: ImCode.alreadyMember }, undefined],
  ["the person reads that the team's managers will decide", team(1), '申请已发送'],
  ['the person reads why the service has refused', { code: ImCode.noTeamRight, errorDetails: '该群不允许申请加入' }, '该群不允许申请加入'],
  ['the person reads that it failed if the service gives no reason', { code: ImCode.serverError }, '申请发送失败'],
])('%s', async (_, answer, message) => {
  const model = new TeamModel('7', fakeIm({ answers: { applyJoinTeam: answer, getTeamInfo: { code: ImCode.notFound } } }))
  await model.apply()
  expect(vi.mocked(openTeamChat).mock.calls).toEqual(message ? [] : [['7']])
  expect(vi.mocked(showAppToast).mock.calls).toEqual(message ? [[message]] : [])
})
